// What the user has attached, as files that coding agents can open.

import type { ChatAttachment } from '../../../shared/contract/bot-chat.ts'
import { newestWith } from '../../assistant/conversation/still-attached.ts'
import { filesOfPictures, forgetAttachments } from '../../chat/attachments.ts'
import type { AgentTurn } from '../agent-turn.ts'

/**
 * Does some work with the files and the pictures of a message. If the message refers to what was said before, the newest ones from there
 * belong to it too.
 */
export async function withAttached<Result>(
  { files, history }: Pick<AgentTurn, 'files' | 'history'>,
  { pictures, refersBack }: { pictures: readonly string[]; refersBack: boolean },
  work: (files: ChatAttachment[]) => Promise<Result>,
): Promise<Result> {
  const earlier = (kind: 'images' | 'files') => (refersBack ? newestWith(kind, history) : [])
  const earlierFiles = earlier('files').flatMap((row) => row.files ?? [])
  const isNew = ({ path }: ChatAttachment) => !files.some((file) => file.path === path)
  const shown = new Set([...pictures, ...earlier('images').flatMap(({ images = [] }) => images)])
  const written = await filesOfPictures([...shown])
  try {
    return await work([...files, ...earlierFiles.filter(isNew), ...written])
  } finally {
    await forgetAttachments(written.map(({ path }) => path))
  }
}
