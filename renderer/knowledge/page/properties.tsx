import { ChevronRight, X } from 'lucide-react'
import { useId, useState } from 'react'
import { isSettable } from '../../../src/shared/knowledge/page-properties.ts'
import { InlineField } from '../../app/inline-field.tsx'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { NewProperty } from './new-property.tsx'
import { isHidden, newKeys } from './property-rules.ts'

const TEXTS = {
  en: {
    show: (count: number) => (count > 0 ? `Properties (${count})` : 'Properties'),
    hide: 'Hide properties',
    none: 'No properties yet.',
    toEdit: 'Click to edit',
    remove: 'Remove',
    removeOne: (key: string) => `Remove ${key}`,
    add: '+ property',
  },
  zh: {
    show: (count: number) => (count > 0 ? `属性（${count}）` : '属性'),
    hide: '收起属性',
    none: '还没有属性。',
    toEdit: '点击编辑',
    remove: '移除',
    removeOne: (key: string) => `移除 ${key}`,
    add: '+ 属性',
  },
}

interface PropertiesPanelProps {
  pageId: string
  meta: Record<string, string>
  /** Null removes the property. Returns whether that worked. */
  onSet: (key: string, value: string | null) => Promise<boolean>
}

export function PropertiesPanel({ pageId, meta, onSet }: PropertiesPanelProps) {
  const texts = TEXTS[useLanguage()]
  const id = useId()
  const [isOpen, setOpen] = useState(false)
  const [isAdding, setAdding] = useState(false)
  const [edited, setEdited] = useState<string | null>(null)
  const rows = Object.entries(meta).filter(([key]) => !isHidden(key))

  return (
    <div>
      <Button
        variant="quiet"
        size="sm"
        aria-expanded={isOpen}
        aria-controls={id}
        icon={<ChevronRight size={12} className={classes('transition-transform', isOpen && 'rotate-90')} />}
        onClick={() => setOpen(!isOpen)}
        className="-ml-2"
      >
        {isOpen ? texts.hide : texts.show(rows.length)}
      </Button>
      {isOpen && (
        <div id={id} className="mt-1.5 rounded-lg border border-line p-2">
          {rows.length === 0 && !isAdding && <p className="px-2 py-1 text-muted">{texts.none}</p>}
          <dl>
            {rows.map(([key, value]) => (
              <div key={key} className="group flex min-h-8 items-center gap-2 pl-2">
                <dt title={key} className="w-28 shrink-0 truncate font-mono text-sm text-muted">
                  {key}
                </dt>
                <dd className="flex min-w-0 flex-1 items-center justify-between gap-2">
                  {!isSettable(key) ? (
                    <span className="block px-2 py-1 wrap-anywhere text-ink select-text">{value}</span>
                  ) : edited === key ? (
                    <InlineField
                      id={`${pageId} ${key}`}
                      label={key}
                      text={value}
                      onSave={({ text }) => onSet(key, text.trim() || null)}
                      onClose={() => setEdited((now) => (now === key ? null : now))}
                      className="h-7 px-2"
                    />
                  ) : (
                    <button
                      type="button"
                      title={texts.toEdit}
                      onClick={() => setEdited(key)}
                      className="block max-w-full cursor-text rounded-md px-2 py-1 text-left wrap-anywhere text-ink hover:bg-ink/6"
                    >
                      {value}
                    </button>
                  )}
                  {isSettable(key) && (
                    <IconButton
                      label={texts.remove}
                      aria-label={texts.removeOne(key)}
                      size="sm"
                      icon={<X size={13} />}
                      onClick={() => void onSet(key, null)}
                      className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
                    />
                  )}
                </dd>
              </div>
            ))}
          </dl>
          {isAdding ? (
            <NewProperty
              keys={newKeys(meta)}
              onCommit={(key, value) => {
                setAdding(false)
                void onSet(key, value)
              }}
              onCancel={() => setAdding(false)}
            />
          ) : (
            <Button variant="quiet" size="sm" onClick={() => setAdding(true)}>
              {texts.add}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
