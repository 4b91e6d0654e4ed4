/*
 * Draws the column at the left of the window: the buttons for the views, the connected services
 * and the account menu. The entries and their order come from VIEWS. A click only sets the view in
 * the store, from where the new value comes back to mark the current button, and the main window
 * swaps its screen by the same value.
 */
import { textIn } from '../../src/shared/interface-language.ts'
import { useApp } from '../app/store.ts'
import { useLanguage } from '../ui/language.ts'
import { AccountMenu } from './account-menu.tsx'
import { ConnectedStrip } from './connected-strip.tsx'
import { VIEWS } from './screens.tsx'

export function Sidebar() {
  const language = useLanguage()
  const view = useApp((app) => app.view)
  const setView = useApp((app) => app.setView)
  // Without a team this compares undefined with "admin" and gives false.
  const isTeamAdmin = useApp((app) => app.team?.role === 'admin')
  // Admins get all nine entries, everyone else eight. This only hides the button, and doesn't keep
  // the store from holding the view "admin".
  const shown = VIEWS.filter(({ view }) => view !== 'admin' || isTeamAdmin)
  return (
    // The space at the top is for the buttons with which macOS closes and minimises the window.
    <aside className="flex w-57 shrink-0 flex-col overflow-y-auto px-3 pt-9 pb-2 max-sm:w-18">
      <nav
        aria-label={textIn(language, { en: 'Views', zh: '视图' })}
        className="mt-2.5 flex flex-col gap-0.5"
      >
        {shown.map(({ view: key, label, icon: Icon }) => (
          <button
            key={key}
            type="button"
            // In a narrow window, only the icon can be seen.
            title={label[language]}
            aria-current={key === view ? 'page' : undefined}
            onClick={() => setView(key)}
            className="flex h-8 items-center gap-2.5 max-sm:h-10 max-sm:justify-center rounded-md px-2.5 text-muted transition-colors hover:bg-ink/5 hover:text-ink aria-[current]:bg-card aria-[current]:font-medium aria-[current]:text-ink aria-[current]:shadow-card dark:aria-[current]:bg-ink/14"
          >
            <Icon size={16} aria-hidden />
            <span className="max-sm:sr-only">{label[language]}</span>
          </button>
        ))}
      </nav>
      <ConnectedStrip />
      <AccountMenu />
    </aside>
  )
}
