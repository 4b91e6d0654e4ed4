/*
 * Draws a short checklist on Home that stays until each step is done or the user hides it.
 * FirstSteps settles the hiding and mounts GettingStarted, which takes its rows from useSteps.
 * That hook combines the newest meetings, two answers kept in useLastKnown and a remembered mark
 * for the question. It both requests those two answers and reads them back, so it has to be
 * mounted for them to arrive. useKnowsFirstSteps lets the surrounding screen wait for the same
 * answers.
 */
import { ArrowRight, Check, X } from 'lucide-react'
import { useState } from 'react'
import { isLive } from '../../src/shared/meetings/meeting-status.ts'
import { hasAskedAboutMeeting, rememberAsked } from '../app/asked-about-meeting.ts'
import { readFlag, writeFlag } from '../app/remembered.ts'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { ListRow } from '../ui/list-row.tsx'
import { keepAnswer, newestMeetings, useLastKnown } from './last-known.ts'
import { useHomeEffect } from './use-home-effect.ts'

/**
 * The choice is stored under this key, so a changed key would bring the list back for users who
 * have hidden it.
 */
const DISMISS_KEY = 'ombrel.firstSteps.dismissed'
/**
 * A function, so that the flag is read at the time of the call: once when FirstSteps mounts, and
 * again whenever useKnowsFirstSteps is evaluated before both answers are there.
 */
const isHidden = () => readFlag(DISMISS_KEY)

const TEXTS = {
  en: {
    title: 'Getting started',
    intro: 'Ten minutes, and Ombrel has something to remember.',
    count: (done: number, all: number) => `${done} of ${all} done.`,
    hide: 'Hide',
    done: 'Done',
    record: {
      title: 'Record a two-minute test',
      hint: 'Talk to yourself about anything — a plan, a worry. End it and watch the summary land.',
      call: 'Start',
      callWhileRecording: 'Open',
    },
    ask: {
      title: 'Ask about it',
      hint: 'A question answered from your own words, with the source attached.',
      call: 'Ask now',
    },
    question: 'What did I say in my last meeting, and what should I do next?',
    connect: {
      title: 'Give Claude Code or Cursor your memory',
      hint: 'One click wires Ombrel in — your meetings and notes become tools they can use.',
      call: 'Open',
    },
    share: {
      title: 'Share a recap with someone',
      hint: 'Open any meeting and click Share — they get a read-only page by email, no account needed.',
      call: 'Open',
    },
  },
  zh: {
    title: '开始使用',
    intro: '花十分钟，让 Ombrel 有东西可记。',
    count: (done: number, all: number) => `已完成 ${done}/${all}。`,
    hide: '隐藏',
    done: '已完成',
    record: {
      title: '录制两分钟测试',
      hint: '随便对自己说点什么——一个计划、一件烦心事。结束后，纪要就会写好。',
      call: '开始',
      callWhileRecording: '打开',
    },
    ask: { title: '问问刚才的内容', hint: '用你自己说过的话来回答，并附上出处。', call: '去提问' },
    question: '我上次会议说了什么？接下来该做什么？',
    connect: {
      title: '让 Claude Code 或 Cursor 用上你的记忆',
      hint: '点一下就能接入 Ombrel——你的会议和笔记会成为它们可用的工具。',
      call: '打开',
    },
    share: {
      title: '把会议纪要分享给别人',
      hint: '打开任意一场会议，点「分享」——对方会通过邮件收到只读页面，不需要账号。',
      call: '打开',
    },
  },
}

/**
 * What one row needs. The title also serves as the React key, so titles within one list must
 * differ.
 */
interface Step {
  title: string
  hint: string
  call: string
  isDone: boolean
  /**
   * Runs on a click on the row, which is disabled once isDone is true.
   */
  start: () => void
}

/**
 * The dismissal is decided out here so that a hidden list doesn't mount GettingStarted, and its
 * requests aren't made.
 */
export function FirstSteps() {
  const [isDismissed, setDismissed] = useState(isHidden)
  // The flag keeps the list hidden on later visits; the state removes it now, because writing the
  // flag alone wouldn't redraw this component.
  const dismiss = () => {
    writeFlag(DISMISS_KEY, true)
    setDismissed(true)
  }
  return isDismissed ? null : <GettingStarted onDismiss={dismiss} />
}

function GettingStarted({ onDismiss }: { onDismiss: () => void }) {
  const texts = TEXTS[useLanguage()]
  const steps = useSteps()
  const done = steps.filter((step) => step.isDone).length
  // Covers two cases: all steps are done (3 of 3), or useSteps has returned an empty list because
  // something is still unknown (0 of 0).
  if (done === steps.length) return null
  return (
    <section aria-label={texts.title} className="rounded-lg bg-canvas/55 p-4">
      <header className="flex items-start justify-between">
        <div>
          <h2 className="text-lg font-semibold text-ink">{texts.title}</h2>
          <p className="text-muted">{done === 0 ? texts.intro : texts.count(done, steps.length)}</p>
        </div>
        <IconButton label={texts.hide} size="sm" icon={<X size={14} />} onClick={onDismiss} />
      </header>
      <ol className="mt-2.5">
        {steps.map((step, position) => (
          <StepRow key={step.title} step={step} number={position + 1} />
        ))}
      </ol>
    </section>
  )
}

/**
 * A finished row shows a check instead of its number and loses the call on the right. The numbers
 * of the other rows don't change.
 */
function StepRow({ step, number }: { step: Step; number: number }) {
  const { done } = TEXTS[useLanguage()]
  return (
    <ListRow disabled={step.isDone} onClick={step.start}>
      <span className="flex items-center gap-3">
        <span
          className={classes(
            'grid size-6 shrink-0 place-items-center rounded-full text-sm font-medium',
            step.isDone ? 'bg-success/14 text-success' : 'bg-ink/7 text-muted',
          )}
        >
          {step.isDone ? <Check size={13} aria-label={done} /> : number}
        </span>
        <span className="min-w-0 flex-1">
          <span
            className={classes('block font-medium', step.isDone ? 'text-faint line-through' : 'text-ink')}
          >
            {step.title}
          </span>
          <span className="block text-sm text-muted">{step.hint}</span>
        </span>
        {!step.isDone && (
          <span className="flex shrink-0 items-center gap-1 text-sm text-muted group-hover:text-ink">
            {step.call}
            <ArrowRight size={12} aria-hidden />
          </span>
        )}
      </span>
    </ListRow>
  )
}

/** Whether it is known what this part shows. */
export const useKnowsFirstSteps = () =>
  useLastKnown(({ hasShared, agents }) => (hasShared !== null && agents !== null) || isHidden())

/** Returns no steps until it is known which of them the user has done. */
function useSteps(): Step[] {
  const texts = TEXTS[useLanguage()]
  /** The first step is done when a meeting was recorded to its end. */
  const hasMeeting = newestMeetings.use(({ items }) => items?.some((meeting) => !isLive(meeting)))
  // null until the first answer, then whether a share of the kind 'meeting' exists.
  const hasShared = useLastKnown((known) => known.hasShared)
  const agents = useLastKnown((known) => known.agents)
  const recording = useApp(isRecording)
  // Taken from the store without subscribing, as these are only called on a click.
  const { setSetupOpen, sendToChat, setToolsOpen, setView } = useApp.getState()

  useHomeEffect(() => {
    // A failed request counts as an empty list. keepAnswer ignores rejections, so without the
    // catch a first failure would leave null, and the parts of Home that wait for this would stay
    // hidden.
    const shares = ombrel.share.list().catch(() => [])
    keepAnswer(
      'hasShared',
      shares.then((all) => all.some(({ kind }) => kind === 'meeting')),
    )
    // Without an answer, no agent counts as installed, and the third step becomes the one about
    // sharing.
    const agents = ombrel.agents.list().catch(() => [])
    keepAnswer(
      'agents',
      agents.then((all) => ({
        installed: all.some((agent) => agent.installed),
        connected: all.some((agent) => agent.connected),
      })),
    )
  })

  // hasMeeting is undefined while the meetings have no items. Returning nothing is better than
  // rows that would change to done a moment later.
  if (hasMeeting === undefined || hasShared === null || agents === null) return []
  // There are three steps, as the last is either connecting or sharing. With a finished meeting,
  // no question asked, no agent installed and nothing shared, the header says "1 of 3 done."
  return [
    {
      ...texts.record,
      isDone: hasMeeting,
      ...(recording
        ? { call: texts.record.callWhileRecording, start: () => void ombrel.live.open() }
        : { start: () => setSetupOpen(true) }),
    },
    {
      ...texts.ask,
      isDone: hasAskedAboutMeeting(),
      // The step is marked on the click, before the question is sent, so it doesn't depend on an
      // answer arriving in the chat.
      start: () => {
        rememberAsked()
        sendToChat({ text: texts.question })
      },
    },
    agents.installed
      ? {
          ...texts.connect,
          isDone: agents.connected,
          start: () => setToolsOpen(true, { tab: 'agents' }),
        }
      : {
          ...texts.share,
          isDone: hasShared,
          // This only leads to the meetings. The step becomes done when a later list of shares
          // contains a meeting.
          start: () => setView('meetings'),
        },
  ]
}
