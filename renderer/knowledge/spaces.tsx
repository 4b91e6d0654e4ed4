import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { Choice } from '../ui/fields/choice.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { canChooseSpace, showSpace } from './knowledge-state.ts'
import { useKnowledge } from './known-pages.ts'
import { NameField } from './name-field.tsx'
import { createSpace } from './page-actions.ts'
import { ALL_SPACES, wikiLabel } from './page-kinds.ts'

const TEXTS = {
  en: {
    about:
      'New space — e.g. work or personal. Captures land in whichever space is showing; General is the shared layer every space can see.',
    choose: 'Space',
    add: 'New space',
    name: 'new space',
  },
  zh: {
    about:
      '新建空间，比如「工作」或「个人」。新存入的内容会放进当前显示的空间；「通用」里的内容在每个空间都能搜到。',
    choose: '空间',
    add: '新建空间',
    name: '空间名称',
  },
}

/**
 * Lets the user choose which space is shown, which is also where captures are saved, and add a new one. Users without a space of
 * their own can only add one.
 */
export function Spaces({ spaces }: { spaces: string[] }) {
  const shown = useKnowledge((state) => state.space)
  const [isAdding, setAdding] = useState(false)
  const isChoice = useKnowledge((state) => canChooseSpace(state, spaces))
  const language = useLanguage()
  const texts = TEXTS[language]
  const offer = { title: texts.about, icon: <Plus size={14} />, onClick: () => setAdding(true) }
  return (
    <>
      {(isChoice || !isAdding) && (
        <div
          className={classes(
            // Leaves room for the ring around the button that has the focus.
            '-m-1 flex max-h-24 flex-wrap items-center gap-1 overflow-y-auto p-1',
            isChoice && 'w-[calc(100%+8px)]',
          )}
        >
          {isChoice && (
            <Choice
              look="chips"
              label={texts.choose}
              value={shown}
              options={[ALL_SPACES, ...spaces].map((value) => ({ value, label: wikiLabel(value, language) }))}
              onChange={(space) => useKnowledge.setState(showSpace(space))}
              // Puts the button for a new space on the same line.
              className="contents!"
            />
          )}
          {!isAdding &&
            (isChoice ? (
              <IconButton {...offer} label={texts.add} size="sm" />
            ) : (
              <Button {...offer} variant="quiet" size="sm">
                {texts.add}
              </Button>
            ))}
        </div>
      )}
      {isAdding && (
        <NameField id="new space" label={texts.name} create={createSpace} onClose={() => setAdding(false)} />
      )}
    </>
  )
}
