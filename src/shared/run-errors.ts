// Why a run of an agent can't be undone or adopted. The core names the reason with a code, and pages show the text for it.

import type { InterfaceLanguage } from './interface-language.ts'

const RUN_ERRORS = {
  nothing_to_undo: { en: 'Nothing to undo for that run.', zh: '这次运行没有可撤销的改动。' },
  in_copy: {
    en: 'Those changes live in a copy — adopt them first, or just leave them.',
    zh: '这些改动还在副本里——先采用，或者就留在那里。',
  },
  ws_gone: { en: 'That workspace is gone.', zh: '那个工作区已经不在列表里了。' },
  ws_missing: { en: "The workspace folder isn't on disk any more.", zh: '工作区的文件夹找不到了。' },
  folder_busy: {
    en: 'A teammate is at work in that folder — try again once it is done.',
    zh: '有队友正在那个文件夹里干活——等它做完再试。',
  },
  snapshot_gone: {
    en: 'The snapshot for that run is gone, so it cannot be undone.',
    zh: '这次运行的快照已经清理掉了，撤销不了。',
  },
  undo_gone: {
    en: "What that undo replaced is gone, so it can't be brought back.",
    zh: '撤销前的文件已经清理掉了，找不回来。',
  },
  nothing_to_adopt: { en: 'Nothing to adopt for that run.', zh: '这次运行没有可采用的改动。' },
  read_only: {
    en: 'This workspace is read-only — allow edits on the Workspaces page first.',
    zh: '这个工作区是只读的——先到「工作区」页面允许改文件。',
  },
  copy_gone: {
    en: 'That copy has been cleaned up already, so there is nothing left to adopt.',
    zh: '那份副本已经清理掉了（副本保留两天），没有可采用的了。',
  },
}

export type RunErrorCode = keyof typeof RUN_ERRORS

export function runError(code: RunErrorCode): Error {
  return new Error(`run:${code}`)
}

/** Returns the text for the message of such an error, or null if it is another error. */
export function runErrorText(message: string, language: InterfaceLanguage): string | null {
  const code = /(?:^|[\s:])run:([a-z_]+)$/.exec(message.trim())?.[1]
  return code && Object.hasOwn(RUN_ERRORS, code) ? RUN_ERRORS[code as RunErrorCode][language] : null
}
