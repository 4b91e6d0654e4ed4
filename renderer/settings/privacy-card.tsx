/*
 * Explains what happens to the user's data, with a link to the privacy page inside the sentence.
 * On a Mac it also shows the panel for the system permissions and the sentence that introduces it;
 * elsewhere the card consists of the explanation alone.
 */
import { SettingsCard } from '../app/settings-card.tsx'
import { ombrel } from '../ombrel.ts'
import { PermissionsPanel } from '../permissions/permissions-panel.tsx'
import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { isMac, THIS_MAC } from '../ui/machine.ts'

/**
 * The sentence is cut in two around the link, so "before" ends with the opening bracket and
 * "after" starts with the closing one. The English permissions text begins with a space because
 * the pieces are joined without one; Chinese needs none.
 */
const TEXTS = {
  en: {
    title: 'Privacy & permissions',
    before: `Ombrel is built private-first: your transcripts, notes and knowledge base are files on ${THIS_MAC.en}, and no bots ever join your calls. Transcription itself happens in the cloud — meeting and dictation audio is streamed to a speech provider and comes back as text; no copy of your audio or transcript is kept on our servers. Summaries and answers come from a language model, which reads what it needs for them (`,
    link: 'privacy',
    after: ').',
    permissions:
      " These macOS permissions only let Ombrel capture what it needs — grant or re-try any of them here, whenever you're ready.",
  },
  zh: {
    title: '隐私与权限',
    before: `Ombrel 以隐私为先：你的转写、笔记和知识库都是${THIS_MAC.zh}上的文件，也不会有机器人加入你的通话。转写本身在云端完成——会议和听写的声音以流的方式传给语音服务商，返回的是文字；我们的服务器不保留你的声音或转写。纪要和回答由语言模型来写，它会读取所需的内容（`,
    link: '隐私说明',
    after: '）。',
    permissions: '下面的 macOS 权限只让 Ombrel 获取它需要的内容——准备好了就在这里授权，或再试一次。',
  },
}

export function PrivacyCard() {
  const { title, before, link, after, permissions } = TEXTS[useLanguage()]
  const intro = (
    <>
      {before}
      <LinkButton onClick={() => void ombrel.tools.openWeb('/privacy')}>{link}</LinkButton>
      {after}
      {isMac && permissions}
    </>
  )
  return (
    <SettingsCard title={title} intro={intro}>
      {isMac && <PermissionsPanel />}
    </SettingsCard>
  )
}
