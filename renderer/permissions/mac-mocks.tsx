// Drawings of the dialog in which macOS asks for a permission, and of the list in its settings where the user turns one on.

import { textIn } from '../../src/shared/interface-language.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { Logo } from '../ui/logo.tsx'
import './mac-look.css'

const CARD = 'rounded-xl bg-(--mac-window) text-(--mac-text) shadow-float'

interface MacDialogProps {
  title: string
  body: string
  primary: string
  /** Whether macOS names Ombrel itself, and shows its icon. */
  isOwn: boolean
  /** Adds the red mark with which macOS shows that something will be recorded. */
  badge?: boolean
}

export function MacDialog({ title, body, primary, isOwn, badge = false }: MacDialogProps) {
  const language = useLanguage()
  const button = 'flex-1 rounded-md py-1.5 text-center'
  return (
    <div className={classes(CARD, 'w-62.5 p-4')}>
      <div
        className={classes(
          'relative mb-3 grid size-11 place-items-center rounded-lg shadow-card',
          isOwn ? 'mac-icon' : 'bg-(--mac-control)',
        )}
      >
        {isOwn && <Logo size={26} />}
        {badge && <span className="absolute -right-1 -bottom-1 size-4 rounded-sm bg-(--mac-red)" />}
      </div>
      <p className="font-bold">{title}</p>
      <p className="mt-1.5 text-xs text-(--mac-text-2)">{body}</p>
      <div className="mt-4 flex gap-2 text-sm font-medium">
        <span className={classes(button, 'bg-(--mac-control)')}>
          {textIn(language, { en: "Don't Allow", zh: '不允许' })}
        </span>
        <span className={classes(button, 'bg-(--mac-blue) text-white')}>{primary}</span>
      </div>
    </div>
  )
}

interface MacListProps {
  title: string
  /** The names of the applications in the list. */
  rows: string[]
  on: string[]
  /** The one that the user has to turn on: Ombrel, or the terminal from which it was started. */
  wanted: string
}

export function MacList({ title, rows, on, wanted }: MacListProps) {
  return (
    <div className={classes(CARD, 'w-72.5 overflow-hidden')}>
      <p className="border-b border-(--mac-line) px-3.5 py-2.5 font-bold">{title}</p>
      {rows.map((name) => {
        const isWanted = name === wanted
        const isOwn = name === 'Ombrel'
        return (
          <div
            key={name}
            className={classes(
              'flex items-center gap-2.5 px-3.5 py-2',
              isWanted && 'bg-(--mac-blue)/12 font-bold',
            )}
          >
            <span
              className={classes(
                'grid size-6 place-items-center rounded-md',
                isOwn ? 'mac-icon shadow-card' : 'bg-(--mac-control)',
              )}
            >
              {isOwn && <Logo size={15} />}
            </span>
            <span className="flex-1">{name}</span>
            <MacSwitch isOn={isWanted || on.includes(name)} isTurning={isWanted} />
          </div>
        )
      })}
    </div>
  )
}

function MacSwitch({ isOn, isTurning }: { isOn: boolean; isTurning: boolean }) {
  return (
    <span
      className={classes(
        'h-4.5 w-7.5 rounded-full p-0.5',
        isOn ? 'bg-(--mac-green)' : 'bg-(--mac-control)',
        isTurning && 'animate-[mac-turn-on_3.2s_var(--ease-out)_infinite]',
      )}
    >
      <span
        className={classes(
          'block size-3.5 rounded-full bg-white shadow-card',
          isOn && 'translate-x-3',
          isTurning && 'animate-[mac-slide-knob_3.2s_var(--ease-out)_infinite]',
        )}
      />
    </span>
  )
}
