/*
 * Builds a modal dialog with a title and an explanation for the kind of loss, and puts it over the
 * whole page. Each call removes the notice before it, so the kind can change while the page stays
 * open.
 */
import type { Texts } from '../../../shared/interface-language.ts'
import { element } from './element.ts'
import { logo } from './logo.ts'
import type { Loss } from './socket.ts'
import { say } from './words.ts'

/** Covers the desk with a notice when the connection to the core is lost, and says why, and what goes on without the core. */
export function showLoss(loss: Loss, goesOn?: string): void {
  const name = document.title
  const texts: Record<Loss, [title: Texts, explanation: Texts]> = {
    quit: [
      { en: `${name} has quit`, zh: `${name} 已退出` },
      {
        en: 'You can close this page: the next start has one of its own.',
        zh: '可以关掉这个页面了，下次启动会打开新页面。',
      },
    ],
    restart: [
      { en: `${name} is starting again`, zh: `${name} 正在重新启动` },
      { en: 'This takes a moment.', zh: '请稍等。' },
    ],
    lost: [
      { en: `${name} does not answer`, zh: `${name} 没有响应` },
      {
        en: 'This page comes back by itself as soon as it does. A new start has a page of its own.',
        zh: '恢复响应后，这个页面会自动回来。重新启动会打开新的页面。',
      },
    ],
    'taken over': [
      { en: `${name} is open in another tab`, zh: `${name} 已在另一个标签页中打开` },
      { en: 'It can be in one place at a time.', zh: '同一时间只能在一个地方打开。' },
    ],
  }
  const [title, explanation] = texts[loss].map(say)
  document.querySelector('.loss')?.remove()
  const notice = element(
    'dialog',
    { className: 'loss' },
    logo(),
    element('h1', {}, title!),
    ...(goesOn ? [element('p', {}, goesOn)] : []),
    element('p', {}, explanation!),
  )
  // Of the four kinds, this one alone gets a button, and it loads the page again.
  if (loss === 'taken over') {
    notice.append(
      element(
        'button',
        { className: 'primary', onclick: () => location.reload() },
        say({ en: 'Show it here', zh: '在这里显示' }),
      ),
    )
  }
  // Escape would otherwise close the dialog and leave a desk that looks usable without its
  // connection.
  notice.addEventListener('cancel', (event) => event.preventDefault())
  document.body.append(notice)
  // The dialog has to be in the document by now, since `showModal` throws for an element that
  // isn't.
  notice.showModal()
}
