// A summary is saved when its editor is left. A window that ends before that leaves what was typed here, and the editor
// opens with it again.

import { recall, remember } from '../../app/remembered.ts'
import { type Page, usePage } from './page-state.ts'

const KEY = 'ombrel.meetings.summaryLeftOpen'

export const summaryLeftOpen = recall<[id: string, Pick<Page, 'summaryEdit'>][]>(KEY)

usePage.subscribe(({ id, summaryEdit }, before) => {
  if (summaryEdit === before.summaryEdit) return
  const isTyped = id && summaryEdit && summaryEdit.text !== summaryEdit.original
  remember(KEY, isTyped ? [[id, { summaryEdit }]] : null)
})
