// Saves a short memory of each clip from the phone, since the user found it worth sharing. When they delete its page, the memory and
// the clip go, too.

import type { PagePlace } from '../../shared/contract/wiki.ts'
import { inOneLine } from '../../shared/text.ts'
import { record, text, texts, trimmed } from '../../shared/untrusted.ts'
import { assistJson } from '../gateway/models.ts'
import { slugify } from '../knowledge/wikis.ts'
import { forgetLearnt } from '../memory/learning/forget-learnt.ts'
import { loadMemories } from '../memory/memories.ts'
import { saveOrMergeMemory } from '../memory/save-or-merge.ts'
import { forgetWork } from '../tasks/work-queue.ts'
import { clipsOfPage, deleteClip, readClip, readClipRecord, saveClipPage } from './clip-folder.ts'
import { oneLine, type PhoneItem } from './phone-item.ts'

export type SavedClip = Pick<PhoneItem, 'id' | 'title' | 'source' | 'url' | 'day'>

const LEAST_TEXT = 80
/** How much of a long clip the model gets. Nearly all clips are shorter. */
const READ_TEXT = 60_000
const MODEL_MS = 45_000

const SYSTEM = `The user shared this piece from their phone, so it matters to them. Note what is worth remembering of it. JSON only:
{"gist": "one sentence saying what the piece says, in the language of the piece", "takeaways": ["up to 3 short points worth remembering"], "topic": "work|life|tech|finance|health|other"}
No praise, no advice, nothing not in the text.`

/**
 * Does nothing for a clip that has a memory or hardly any text. Throws if the model fails, so that it is tried again
 * later.
 */
export async function rememberClip(saved: unknown): Promise<void> {
  const { id, title, source, url, day } = record(saved)
  const clip: SavedClip = {
    id: text(id),
    title: oneLine(text(title), 200),
    source: text(source),
    url: text(url),
    day: text(day),
  }
  const words = inOneLine(readClip(clip.id))
  const opening = openingLine(clip)
  if (words.length < LEAST_TEXT || (await isRemembered(opening))) return

  const reply = await askModel(clip, words)
  const gist = oneLine(trimmed(reply.gist), 200)
  // The user may have deleted the page of the clip while the model was reading it.
  if (!gist || !readClip(clip.id)) return
  const takeaways = texts(reply.takeaways)
    .map((point) => oneLine(point, 160))
    .filter(Boolean)
    .slice(0, 3)
  const { action, name } = await saveOrMergeMemory({
    name: `clip-${slugify(clip.title).slice(0, 40)}`,
    description: oneLine(`Saved an article: ${clip.title} — ${gist}`, 160),
    type: 'fact',
    topic: text(reply.topic),
    body: [opening, gist, ...takeaways.map((point) => `- ${point}`), 'The full text is in Knowledge.'].join(
      '\n',
    ),
    source: 'clip',
    aliases: [clip.title],
    status: 'provisional',
    by: 'usage',
    decide: false,
  })
  if (action === 'add') saveClipPage(clip.id, { ...readClipRecord(clip.id), memory: name })
}

/** To be called when a page was deleted. */
export async function deleteClipOfPage(page: PagePlace, pageText: string): Promise<void> {
  for (const id of clipsOfPage(page, pageText)) {
    const { memory } = readClipRecord(id)
    deleteClip(id)
    forgetWork(`clip:${id}`)
    await forgetLearnt(({ name, source }) => source === 'clip' && name === memory)
  }
}

function openingLine({ title, source, url, day }: SavedClip): string {
  const from = source && ` from ${source}`
  return `On ${day} the user shared “${title}”${from} to Ombrel${url && ` (${url})`}.`
}

/** After a crash the memory may already exist although this work is still in the queue. */
async function isRemembered(opening: string): Promise<boolean> {
  return (await loadMemories()).some(({ body }) => body.includes(opening))
}

function askModel({ title, url }: SavedClip, words: string): Promise<Record<string, unknown>> {
  const content = [`TITLE: ${title}`, url && `URL: ${url}`, 'TEXT:', words.slice(0, READ_TEXT)]
  return assistJson(
    [
      { role: 'system', content: SYSTEM },
      { role: 'user', content: content.filter(Boolean).join('\n') },
    ],
    { fast: true, timeoutMs: MODEL_MS },
  )
}
