/*
 * Opens the system's dialog for picking several files and answers with what the dialog returns.
 * The first filter narrows the choice to the extensions in `DOC_EXTS`, but the second lifts that
 * limit, so whoever uses the result has to cope with files of other types.
 */
import { desktop } from '../../../platform/desktop.ts'
import type { DialogRequests } from '../../../shared/contract/dialog.ts'
import { DOC_EXTS } from '../../../shared/documents.ts'
import { textIn } from '../../../shared/interface-language.ts'
import { text } from '../../../shared/untrusted.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { getMainWindow } from '../../windows/main-window.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * The labels of the filters are resolved on each request, so they follow a change of the interface
 * language.
 */
export const dialogHandlers: HandlersOf<DialogRequests> = {
  'dialog:pickFiles': (title) =>
    desktop.dialogs.openFiles({
      title: text(title),
      multiple: true,
      filters: [
        {
          name: textIn(resolveUiLanguage(), { en: 'Documents', zh: '文档' }),
          extensions: [...DOC_EXTS],
        },
        { name: textIn(resolveUiLanguage(), { en: 'All files', zh: '所有文件' }), extensions: ['*'] },
      ],
      parent: getMainWindow(),
    }),
}
