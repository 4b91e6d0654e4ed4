/*
 * Draws one row that names the people who have the page, with links to manage the share, update
 * the copy or end it. Which share it is and whether a change is running come from `useWhoHasIt`,
 * and the links call functions of the same module, so the row keeps no copy of the share. Its only
 * own state is whether the question before stopping is open.
 */
import { useState } from 'react'
import { countUnfolded } from '../../sharing/notes/notes-form.ts'
import { personState } from '../../sharing/share-words.ts'
import { showShareDialog, stopSharing, updateShare, useWhoHasIt } from '../../sharing/who-has-it.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { ConfirmPopover } from '../../ui/overlays/confirm-popover.tsx'

const TEXTS = {
  en: {
    label: 'Sharing',
    sharedWith: 'Shared with',
    more: (count: number) => `and ${count} more`,
    manage: 'Manage',
    update: 'Update shared copy',
    stop: 'Stop sharing',
    question: 'Stop sharing this page?',
    consequence: 'The links that people have got stop working.',
    stopping: 'Stopping…',
  },
  zh: {
    label: '分享',
    sharedWith: '已分享给',
    more: (count: number) => `还有 ${count} 人`,
    manage: '管理',
    update: '更新分享的副本',
    stop: '停止分享',
    question: '停止分享这个页面？',
    consequence: '对方收到的链接将失效。',
    stopping: '正在停止…',
  },
}

/**
 * Translates the tone that `personState` gives into the tone names that `Chip` takes.
 */
const TONES = { good: 'success', muted: 'neutral', danger: 'danger' } as const

/** Further people are only listed in the dialog, so that the text of the page doesn't begin too far down. */
const MOST_SHOWN = 6

/** Says with whom the page is shared, and lets the user change that. */
export function ShareLine() {
  const { share, isBusy } = useWhoHasIt()
  const language = useLanguage()
  const texts = TEXTS[language]
  // A record without recipients counts as not shared, so the row disappears as a whole.
  if (!share || share.recipients.length === 0) return null
  const shown = share.people.slice(0, countUnfolded(share.people.length, MOST_SHOWN))
  // With 9 people and 6 of them shown, this is 3; at 0 the link to the rest is left out.
  const more = share.people.length - shown.length
  return (
    <section aria-label={texts.label} className="flex flex-wrap items-center gap-1.5 text-sm text-muted">
      <span>{texts.sharedWith}</span>
      {shown.map((person) => {
        // The state of a person is shown only by colour and tooltip, so it is repeated as hidden
        // text for screen readers.
        const { text, tone } = personState(person, language)
        return (
          <Chip key={person.email} tone={TONES[tone]} title={text}>
            {person.email}
            <span className="sr-only">, {text}</span>
          </Chip>
        )
      })}
      {more > 0 && <LinkButton onClick={() => showShareDialog()}>{texts.more(more)}</LinkButton>}
      <span className="flex flex-wrap items-center gap-x-1.5">
        <LinkButton onClick={() => showShareDialog()}>{texts.manage}</LinkButton>
        <span aria-hidden>·</span>
        <LinkButton disabled={isBusy} onClick={() => void updateShare()}>
          {texts.update}
        </LinkButton>
        <span aria-hidden>·</span>
        <StopSharing isBusy={isBusy} />
      </span>
    </section>
  )
}

function StopSharing({ isBusy }: { isBusy: boolean }) {
  const [isAsking, setAsking] = useState(false)
  const texts = TEXTS[useLanguage()]
  // Closing waits for `stopSharing`, so the popover stays open meanwhile and its button can show
  // that the share is being stopped.
  async function confirm() {
    await stopSharing()
    setAsking(false)
  }
  return (
    <ConfirmPopover
      isOpen={isAsking}
      onOpenChange={setAsking}
      isBusy={isBusy}
      trigger={<LinkButton disabled={isBusy}>{texts.stop}</LinkButton>}
      question={texts.question}
      consequence={texts.consequence}
      confirm={
        <Button variant="danger" busy={isBusy} onClick={() => void confirm()}>
          {isBusy ? texts.stopping : texts.stop}
        </Button>
      }
    />
  )
}
