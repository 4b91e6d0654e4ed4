/*
 * Renders a labelled radio group with one row per entry of LEVELS, each with its label and blurb
 * in the current language. The choice isn't kept here: level comes in as the checked value and a
 * click goes out through onChange, so the mark moves only when the parent passes the new level
 * back.
 */
import * as RadioGroup from 'radix-ui/radio-group'
import { LEVELS, type WorkspaceLevel } from '../../src/shared/contract/workspaces.ts'
import { useLanguage } from '../ui/language.ts'
import { LEVEL_TEXTS } from './levels.ts'

interface LevelChoiceProps {
  label: string
  level: WorkspaceLevel
  /**
   * Radix reports a plain string; the cast to WorkspaceLevel holds because the rows take their
   * values from LEVELS.
   */
  onChange: (level: WorkspaceLevel) => void
}

/** Shows all levels with what each of them allows, for a folder that is about to be added. */
export function LevelChoice({ label, level, onChange }: LevelChoiceProps) {
  // The Record type of LEVEL_TEXTS demands an entry per level, so texts[key] needs no fallback.
  const texts = LEVEL_TEXTS[useLanguage()]
  return (
    <div>
      <p className="mb-1.5 text-sm font-medium text-ink">{label}</p>
      <RadioGroup.Root
        aria-label={label}
        value={level}
        onValueChange={(next) => onChange(next as WorkspaceLevel)}
        className="flex flex-col gap-1.5"
      >
        {LEVELS.map((key) => (
          <RadioGroup.Item
            key={key}
            value={key}
            className="group flex gap-2.5 rounded-md border border-line px-3 py-2 text-left transition-colors hover:bg-ink/4 data-[state=checked]:border-ink/45 data-[state=checked]:bg-ink/4"
          >
            <span
              aria-hidden
              className="mt-0.75 size-3.5 shrink-0 rounded-full border border-faint group-data-[state=checked]:border-4 group-data-[state=checked]:border-ink"
            />
            <span className="min-w-0">
              <span className="block font-medium text-ink">{texts[key].label}</span>
              <span className="block text-sm text-pretty text-muted">{texts[key].blurb}</span>
            </span>
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
    </div>
  )
}
