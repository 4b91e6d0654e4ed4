import { useLanguage } from '../../ui/language.ts'
import { Spinner } from '../../ui/spinner.tsx'
import { useAdding } from './adding.ts'

const TEXTS = {
  en: {
    addingOne: (name: string) => `Adding ${name}…`,
    addingMany: (count: number) => `Adding ${count} documents…`,
  },
  zh: {
    addingOne: (name: string) => `正在添加 ${name}…`,
    addingMany: (count: number) => `正在添加 ${count} 份文档…`,
  },
}

/** Names the documents that are being added, for as long as that takes. */
export function AddingLine() {
  const names = useAdding((adding) => adding.names)
  const texts = TEXTS[useLanguage()]
  return (
    <p role="status" className="text-sm text-muted">
      {names.length > 0 && (
        <span className="flex items-center gap-2 border-t border-line px-4 py-2.5">
          <Spinner />
          <span className="truncate">
            {names.length === 1 ? texts.addingOne(names[0]!) : texts.addingMany(names.length)}
          </span>
        </span>
      )}
    </p>
  )
}
