// Runs in each page of a journey before its own scripts. It takes away what Safari lacks and refuses what Safari refuses, so that
// the journeys notice what would fail there.

delete window.requestIdleCallback
delete window.cancelIdleCallback
delete window.scheduler
delete window.navigation
delete URL.parse

// Safari allows some things only while it handles a click or a key, or a timer of at most a second that began then. The windows of
// Ombrel are frames of one page, and a click in one of them counts in all.
const page = window.top
const startTimer = window.setTimeout.bind(window)

function handle(cause) {
  page.handledNow = cause
  startTimer(() => {
    page.handledNow = null
  })
}

for (const type of ['click', 'keydown', 'keyup']) {
  window.addEventListener(type, ({ isTrusted }) => isTrusted && handle('input'), true)
}

window.setTimeout = (act, pause = 0, ...values) => {
  if (page.handledNow !== 'input' || pause > 1000) return startTimer(act, pause, ...values)
  return startTimer(() => {
    handle('timer')
    act(...values)
  }, pause)
}

function refuseLater(owner, name, refuse, isConcerned = () => true) {
  const allowed = owner[name]
  owner[name] = function (...values) {
    return page.handledNow || !isConcerned(this) ? allowed.apply(this, values) : refuse()
  }
}

const reject = () => Promise.reject(new DOMException('This is no click and no key.', 'InvalidStateError'))
refuseLater(Clipboard.prototype, 'writeText', reject)
refuseLater(MediaDevices.prototype, 'getDisplayMedia', reject)
refuseLater(window, 'open', () => null)
refuseLater(
  HTMLAnchorElement.prototype,
  'click',
  () => {},
  (link) => link.target === '_blank',
)

// On a Mac, a clicked button doesn't get the focus, unless it has a tabindex. The browser decides that after the page has heard of
// the click, so this listener is added late, to come last.
window.addEventListener(
  'mousedown',
  () => window.addEventListener('mousedown', focusHolder, { once: true }),
  true,
)

function focusHolder(event) {
  const control = event.target.closest('button, a, summary, [type=checkbox], [type=radio], [type=file]')
  if (!control || control.hasAttribute('tabindex') || event.defaultPrevented) return
  event.preventDefault()
  const holder = control.closest('[tabindex], [contenteditable=true]')
  if (holder) holder.focus({ preventScroll: true })
  else document.activeElement?.blur()
}
