import { writeFile } from 'node:fs/promises'
import { desktop } from '../../../platform/desktop.ts'
import type { MeetingRequests } from '../../../shared/contract/meetings.ts'
import { DOC_EXTS } from '../../../shared/documents.ts'
import { record, text } from '../../../shared/untrusted.ts'
import { getMainWindow } from '../../windows/main-window.ts'
import type { HandlersOf } from './handlers.ts'

const NAME_CHARS = 120

export const meetingHandlers: HandlersOf<MeetingRequests> = {
  'meetings:saveMinutes': async (input) => {
    const { filename, content } = record(input)
    const name = text(filename, 'meeting')
      .replace(/[\\/:*?"<>|]+/g, '-')
      .slice(0, NAME_CHARS)
    const path = await desktop.dialogs.saveFile({
      name: `${name}.md`,
      filters: [{ name: 'Markdown', extensions: ['md'] }],
    })
    if (!path) return { saved: false }
    await writeFile(path, text(content), 'utf8')
    return { saved: true }
  },
  'dialog:pickFiles': () =>
    desktop.dialogs.openFiles({
      title: 'Add meeting documents',
      multiple: true,
      filters: [
        { name: 'Documents', extensions: [...DOC_EXTS] },
        { name: 'All files', extensions: ['*'] },
      ],
      parent: getMainWindow(),
    }),
}
