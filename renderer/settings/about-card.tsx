/*
 * Draws the card with the app's name, its version and the state of the background service, both
 * read from the app's store, so that the card follows their changes without asking for anything
 * itself.
 */
import { SettingsCard } from '../app/settings-card.tsx'
import { useApp } from '../app/store.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { Logo } from '../ui/logo.tsx'

const TEXTS = {
  en: {
    title: 'About',
    connected: 'Background service connected',
    offline: 'Background service offline — use Restart in the banner at the top of the window',
  },
  zh: {
    title: '关于',
    connected: '后台服务已连接',
    offline: '后台服务已离线——请用窗口顶部横幅里的「重启后台服务」',
  },
}

export function AboutCard() {
  const texts = TEXTS[useLanguage()]
  // `update` can be absent, and then a dash stands in place of the version.
  const version = useApp((app) => app.update?.current)
  // Sets both the colour of the dot and the text. The dot is hidden from screen readers because
  // the text says the same, and role="status" lets them announce a change.
  const isReachable = useApp((app) => app.localService.reachable)
  return (
    <SettingsCard title={texts.title}>
      <div className="flex items-center gap-3 py-3">
        <span className="grid size-9 place-items-center rounded-md bg-ink/5">
          <Logo size={20} />
        </span>
        <div>
          <p className="font-semibold text-ink">Ombrel</p>
          <p className="font-mono text-sm text-muted select-text">{version ? `v${version}` : '—'}</p>
        </div>
      </div>
      <p role="status" className="flex items-baseline gap-2 py-3 text-muted">
        <span
          aria-hidden
          className={classes('size-2 shrink-0 rounded-full', isReachable ? 'bg-success' : 'bg-faint')}
        />
        {isReachable ? texts.connected : texts.offline}
      </p>
    </SettingsCard>
  )
}
