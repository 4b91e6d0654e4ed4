import { Plus } from 'lucide-react'
import { PALETTE_KEYS, SNAP_KEYS } from '../../src/shared/global-keys.ts'
import { useKeysWork } from '../app/global-keys.ts'
import { Button } from '../ui/button.tsx'
import { KeyCap } from '../ui/key-cap.tsx'
import { useLanguage } from '../ui/language.ts'
import { shortcutHint } from '../ui/shortcut.ts'
import { openAddForm } from './add/add-form.ts'
import { ALL_SPACES, wikiLabel } from './page-kinds.ts'

const TEXTS = {
  en: {
    title: 'Nothing captured here yet.',
    landsHere: (space: string) => `Everything you save lands here${space && ` in ${space}`}:`,
    press: 'Press',
    toSnap: "to snap what's on screen.",
    toSave: 'to save what you have copied.',
    tell: 'Tell Ask Ombrel “save this to Knowledge”.',
    chats: 'Add knowledge → import an AI chat.',
    add: 'Add knowledge',
  },
  zh: {
    title: '这里还没有收到内容。',
    landsHere: (space: string) => `随手存下的内容都会放在这里${space && `（${space}）`}：`,
    press: '按',
    toSnap: '截取屏幕上的内容。',
    toSave: '保存刚复制的内容。',
    tell: '对 Ombrel 说「存到知识库」。',
    chats: '添加知识 → 导入 AI 对话。',
    add: '添加知识',
  },
}

/** Explains how things get into the Inbox. Keys are only mentioned where they work. */
export function EmptyInbox({ space }: { space: string | null }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  return (
    <div className="px-4 py-6 text-muted">
      <p className="font-medium text-ink">{texts.title}</p>
      <p className="mt-1">
        {texts.landsHere(space && space !== ALL_SPACES ? wikiLabel(space, language) : '')}
      </p>
      <ul className="mt-3 grid gap-2">
        <KeysFor keys={SNAP_KEYS} purpose={texts.toSnap} />
        <KeysFor keys={PALETTE_KEYS} purpose={texts.toSave} />
        <li>{texts.tell}</li>
        <li>{texts.chats}</li>
      </ul>
      <Button icon={<Plus size={14} />} onClick={openAddForm} className="mt-4">
        {texts.add}
      </Button>
    </div>
  )
}

function KeysFor({ keys, purpose }: { keys: string; purpose: string }) {
  const { press } = TEXTS[useLanguage()]
  return (
    useKeysWork(keys) && (
      <li>
        {press} <KeyCap>{shortcutHint(keys)}</KeyCap> {purpose}
      </li>
    )
  )
}
