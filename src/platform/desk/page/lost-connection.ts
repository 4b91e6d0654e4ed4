import { element } from './element.ts'
import { logo } from './logo.ts'
import type { Loss } from './socket.ts'

/** Covers the desk with a notice when the connection to the core is lost, and says why. */
export function showLoss(loss: Loss): void {
  const name = document.title
  const texts: Record<Loss, [title: string, explanation: string]> = {
    quit: [`${name} has quit`, 'You can close this page: the next start has one of its own.'],
    restart: [`${name} is starting again`, 'This takes a moment.'],
    lost: [
      `${name} does not answer`,
      'This page comes back by itself as soon as it does. A new start has a page of its own.',
    ],
    'taken over': [`${name} is open in another tab`, 'It can be in one place at a time.'],
  }
  const [title, explanation] = texts[loss]
  document.querySelector('.loss')?.remove()
  const notice = element(
    'dialog',
    { className: 'loss' },
    logo(),
    element('h1', {}, title),
    element('p', {}, explanation),
  )
  if (loss === 'taken over') {
    notice.append(
      element('button', { className: 'primary', onclick: () => location.reload() }, 'Show it here'),
    )
  }
  notice.addEventListener('cancel', (event) => event.preventDefault())
  document.body.append(notice)
  notice.showModal()
}
