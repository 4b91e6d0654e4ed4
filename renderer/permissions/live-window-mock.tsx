// A drawing of the live meeting window, which shows new users what a running meeting looks like.

const TRANSCRIPT = [
  { time: '10:02', speaker: 'Mia', text: 'Let me share the roadmap deck.' },
  { time: '10:03', speaker: 'Leo', text: 'Can you go to the Q4 slide?' },
  { time: '10:03', speaker: 'Mia', text: 'Sure — so the three milestones here are', isUnfinished: true },
]

export function LiveWindowMock() {
  return (
    <div className="w-75 overflow-hidden rounded-xl bg-surface text-sm shadow-float">
      <div className="flex items-center gap-2 px-3.5 py-2.5">
        <span className="min-w-0 flex-1 truncate font-medium text-ink">
          Weekly sync · Supplier onboarding
        </span>
        <span className="size-1.5 animate-breathe rounded-full bg-accent" />
        <span className="text-muted tabular-nums">12:41</span>
        <span className="rounded-sm bg-ink/6 px-1.5 text-xs text-ink">End</span>
      </div>
      <p className="bg-accent/12 px-3.5 py-2 text-accent">
        Leo asked about Q4 — last week's notes say the date moved to Nov 14.
      </p>
      <div className="space-y-1.5 px-3.5 py-3">
        {TRANSCRIPT.map(({ time, speaker, text, isUnfinished }) => (
          <p key={text} className={isUnfinished ? 'text-muted' : 'text-ink'}>
            <span className="mr-2 text-xs text-faint tabular-nums">{time}</span>
            <span className="font-medium">{speaker}:</span> {text}
            {isUnfinished && <span className="animate-breathe"> …</span>}
          </p>
        ))}
      </div>
    </div>
  )
}
