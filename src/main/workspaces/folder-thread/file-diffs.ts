// The changes of a run, file by file, as the user and other agents read them.

import { join } from 'node:path'
import type { RunChange } from '../../../shared/contract/bot-chat.ts'
import type { RunFileDiff } from '../../../shared/contract/workspaces.ts'
import { type LineDiffResult, MAX_LINES, TOO_LARGE, unifiedDiff } from './diff-hunks.ts'
import { entryInside } from './entries.ts'
import { readFileStart } from './read-file.ts'
import { type Manifest, readManifest, wholeCopy } from './snapshots.ts'

/** How much text the diffs of one run may have together. */
const MOST_CHARS = 120_000
const BINARY_PROBE = 8192

/** `root` is the folder in which the run has worked. */
export function fileDiffs(root: string, snapshot: string, changes: RunChange[]): RunFileDiff[] {
  const manifest = readManifest(snapshot)
  let chars = 0
  return changes.map(({ path, kind }) => {
    const unshown = { path, kind, diff: '', tooLarge: false, added: 0, removed: 0 }
    if (path.endsWith('/')) return { ...unshown, binary: false }
    const before = kind === 'added' ? EMPTY : contentBefore(manifest, snapshot, path)
    const after = kind === 'deleted' ? EMPTY : contentIn(root, path)
    const binary = [before, after].some((content) => content?.bytes.subarray(0, BINARY_PROBE).includes(0))
    if (!before || !after) return { ...unshown, binary, missing: true }
    if (binary) return { ...unshown, binary }
    const { text, added, removed, tooLarge } = compare(before, after, MOST_CHARS - chars)
    const fits = chars + text.length <= MOST_CHARS
    if (fits) chars += text.length
    return { path, kind, diff: fits ? text : '', binary, tooLarge: tooLarge || !fits, added, removed }
  })
}

/** No larger text has a difference that anybody would read. */
const MOST_BYTES = 20 * 1024 * 1024

interface Content {
  bytes: Buffer
  isWhole: boolean
}

const whole = (text: string): Content => ({ bytes: Buffer.from(text), isWhole: true })
const EMPTY = whole('')

function compare(before: Content, after: Content, mostChars: number): LineDiffResult {
  if ([before, after].some(({ bytes, isWhole }) => !isWhole || hasTooManyLines(bytes))) return TOO_LARGE
  const [old, now] = [before.bytes.toString(), after.bytes.toString()]
  // What one text has more than the other is part of the changes.
  return Math.abs(old.length - now.length) > mostChars ? TOO_LARGE : unifiedDiff(old, now)
}

/** Long texts are recognised before they are read as text, so that they take no longer than short ones. */
function hasTooManyLines(content: Buffer): boolean {
  let lines = 0
  for (let at = content.indexOf(10); at >= 0; at = content.indexOf(10, at + 1)) {
    if (++lines > MAX_LINES) return true
  }
  return false
}

function contentBefore(manifest: Manifest | null, snapshot: string, path: string): Content | null {
  const entry = manifest?.entries.get(path)
  if (entry?.kind === 'link') return whole(entry.target)
  const copy = wholeCopy(snapshot, entry)
  return copy ? readFileStart(copy, MOST_BYTES) : null
}

/** The content of a link is the path that it leads to. */
function contentIn(root: string, path: string): Content | null {
  const entry = entryInside(root, path)
  if (entry?.kind === 'link') return whole(entry.target)
  return entry?.kind === 'file' ? readFileStart(join(root, path), MOST_BYTES) : null
}
