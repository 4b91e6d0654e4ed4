/*
 * Fills the empty Inbox with ways to put something into it, and a button that opens the add form.
 * The sentences live in TEXTS per language, and those about shortcuts are functions that receive
 * the drawn key. KeysLine joins the two, and leaves its line out when the shortcut doesn't work.
 */
import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { PALETTE_KEYS, SNAP_KEYS } from '../../src/shared/global-keys.ts'
import { useKeysWork } from '../app/global-keys.tsx'
import { Button } from '../ui/button.tsx'
import { KeyCap } from '../ui/key-cap.tsx'
import { useLanguage } from '../ui/language.ts'
import { shortcutHint } from '../ui/shortcut.ts'
import { openAddForm } from './add/add-form.ts'
import { ALL_SPACES, wikiLabel } from './page-kinds.ts'

const TEXTS = {
  en: {
    title: 'Nothing captured here yet.',
    // For a space called Work this reads “To put something here in Work:”. With no space chosen,
    // or with all of them shown, the space is not mentioned.
    howTo: (space: string) => `To put something here${space && ` in ${space}`}:`,
    // A function, so that each language can place the key cap where its own sentence needs it.
    snap: (keys: ReactNode) => <>Press {keys} to snap what's on screen.</>,
    save: (keys: ReactNode) => <>Press {keys} to save what you have copied.</>,
    tell: 'Tell Ask Ombrel “save this to Knowledge”.',
    chats: 'Add knowledge → import an AI chat.',
    add: 'Add knowledge',
  },
  zh: {
    title: '这里还没有收到内容。',
    howTo: (space: string) => `想往这里${space && `（${space}）`}放东西，可以：`,
    snap: (keys: ReactNode) => <>按 {keys} 截取屏幕上的内容。</>,
    save: (keys: ReactNode) => <>按 {keys} 保存刚复制的内容。</>,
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
      <p className="mt-1">{texts.howTo(space && space !== ALL_SPACES ? wikiLabel(space, language) : '')}</p>
      <ul className="mt-3 grid gap-2">
        <KeysLine keys={SNAP_KEYS} sentence={texts.snap} />
        <KeysLine keys={PALETTE_KEYS} sentence={texts.save} />
        <li>{texts.tell}</li>
        <li>{texts.chats}</li>
      </ul>
      <Button icon={<Plus size={14} />} onClick={openAddForm} className="mt-4">
        {texts.add}
      </Button>
    </div>
  )
}

interface KeysLineProps {
  keys: string
  sentence: (keys: ReactNode) => ReactNode
}

/**
 * A component of its own, so that each shortcut has its own call of the hook and can appear or
 * vanish without the other. When useKeysWork answers false, React draws nothing.
 */
function KeysLine({ keys, sentence }: KeysLineProps) {
  return useKeysWork(keys) && <li>{sentence(<KeyCap>{shortcutHint(keys)}</KeyCap>)}</li>
}
