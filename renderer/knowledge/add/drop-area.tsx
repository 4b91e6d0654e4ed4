/*
 * Wraps the Knowledge screen in a drop target and lays a dashed hint over it while files are held
 * above. One value, wiki, decides both the name in the hint and where the documents go, so the two
 * can't disagree. The hint ignores the pointer, so it doesn't come between the drag and the
 * wrapper.
 */
import type { ReactNode } from 'react'
import { textIn } from '../../../src/shared/interface-language.ts'
import { spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { useFileDrop } from '../../ui/behaviour/use-file-drop.ts'
import { useLanguage } from '../../ui/language.ts'
import { targetSpace } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { dropDocuments } from './drop-documents.ts'

/** Adds documents that are dropped anywhere on the Knowledge screen. */
export function DropArea({ children }: { children: ReactNode }) {
  const wiki = targetSpace(useKnowledge((state) => state.space))
  const language = useLanguage()
  const space = spaceName(wiki, language)
  // Nothing here waits for the adding; dropDocuments reports its own refusals.
  const { isOver, target } = useFileDrop((files) => void dropDocuments(files, wiki))
  return (
    <div {...target} className="relative h-full">
      {children}
      {isOver && (
        <div className="pointer-events-none absolute inset-2 z-20 grid place-items-center rounded-lg border-2 border-dashed border-ink/40 bg-surface/90">
          <p className="max-w-full truncate px-4 font-medium text-ink">
            {textIn(language, { en: `Drop to add to ${space}`, zh: `松开即可添加到「${space}」` })}
          </p>
        </div>
      )}
    </div>
  )
}
