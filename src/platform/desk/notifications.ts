import type { Notice } from '../desktop.ts'

export interface OpenNotice {
  id: number
  title: string
  body: string
  /** The address that a click opens in a new tab. */
  link?: string
  click(): void
  dismiss(): void
}

export interface Notices {
  show(notice: Notice & { link?: string }): void
  open(): OpenNotice[]
}

export function createNotifications(changed: () => void): Notices {
  let notices: OpenNotice[] = []
  let lastId = 0

  return {
    show({ title, body, link, onClick }) {
      const id = ++lastId
      const dismiss = () => {
        notices = notices.filter((notice) => notice.id !== id)
        changed()
      }
      const click = () => {
        dismiss()
        onClick?.()
      }
      notices = [...notices, { id, title, body, link, click, dismiss }]
      changed()
    },
    open: () => notices,
  }
}
