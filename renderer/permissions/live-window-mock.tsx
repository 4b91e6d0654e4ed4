// A drawing of the live meeting window, which shows new users what a running meeting looks like.

import { COLON } from '../../src/shared/interface-language.ts'
import { useLanguage } from '../ui/language.ts'

/**
 * Both languages need the same fields, since the component reads them without checking which
 * language it has. Within a transcript each `text` must be different, because it serves as the
 * React key; the time can't, as 10:03 appears twice. `isUnfinished` marks the sentence still being
 * spoken, which is drawn muted with a pulsing ellipsis.
 */
const TEXTS = {
  en: {
    title: 'Weekly sync · Supplier onboarding',
    end: 'End',
    hint: "Leo asked about Q4 — last week's notes say the date moved to Nov 14.",
    transcript: [
      { time: '10:02', speaker: 'Mia', text: 'Let me share the roadmap deck.' },
      { time: '10:03', speaker: 'Leo', text: 'Can you go to the Q4 slide?' },
      { time: '10:03', speaker: 'Mia', text: 'Sure — so the three milestones here are', isUnfinished: true },
    ],
  },
  zh: {
    title: '周会 · 供应商接入',
    end: '结束',
    hint: '李欧问到了第四季度——上周的笔记写着，日期改到了 11月14日。',
    transcript: [
      { time: '10:02', speaker: '米雅', text: '我来共享一下路线图。' },
      { time: '10:03', speaker: '李欧', text: '能翻到第四季度那页吗？' },
      { time: '10:03', speaker: '米雅', text: '好，这里的三个里程碑是', isUnfinished: true },
    ],
  },
}

/**
 * Purely a picture: it takes no props and reads no meeting, and "End" is a plain span that can't
 * be pressed. The running time is fixed at 12:41 in either language, so it should stay plausible
 * beside the times in the transcript.
 */
export function LiveWindowMock() {
  const language = useLanguage()
  const { title, end, hint, transcript } = TEXTS[language]
  return (
    <div className="w-75 overflow-hidden rounded-xl bg-surface text-sm shadow-float">
      <div className="flex items-center gap-2 px-3.5 py-2.5">
        <span className="min-w-0 flex-1 truncate font-medium text-ink">{title}</span>
        <span className="size-1.5 animate-breathe rounded-full bg-accent" />
        <span className="text-muted tabular-nums">12:41</span>
        <span className="rounded-sm bg-ink/6 px-1.5 text-xs text-ink">{end}</span>
      </div>
      <p className="bg-accent/12 px-3.5 py-2 text-accent">{hint}</p>
      <div className="space-y-1.5 px-3.5 py-3">
        {transcript.map(({ time, speaker, text, isUnfinished }) => (
          <p key={text} className={isUnfinished ? 'text-muted' : 'text-ink'}>
            <span className="mr-2 text-xs text-faint tabular-nums">{time}</span>
            <span className="font-medium">
              {speaker}
              {COLON[language]}
            </span>
            {text}
            {isUnfinished && <span className="animate-breathe"> …</span>}
          </p>
        ))}
      </div>
    </div>
  )
}
