// Reads the text in the meeting's window once. A helper program takes the picture and recognises the text; Ombrel
// itself never gets the picture.

import { execFile } from 'node:child_process'
import { CALL_APPS } from '../../../shared/meetings/call-apps.ts'
import { inOneLine } from '../../../shared/text.ts'
import {
  flag,
  isRecord,
  list,
  number,
  onlyText,
  parsedJson,
  record,
  text,
} from '../../../shared/untrusted.ts'
import { findHelperProgram } from '../../foundation/helper-program.ts'

/** Somebody who is in such a call may have the chats of another application open beside it. So its window is looked for first. */
const FIRST = ['Zoom', 'Microsoft Teams']

/** Where the helper finds a meeting: the macOS identifier or name of an application, and after a colon the word in its title. */
const APPS = CALL_APPS.toSorted(
  (one, other) => Number(FIRST.includes(other.name)) - Number(FIRST.includes(one.name)),
).flatMap(({ ids = [], callWindow }) => ids.map((id) => (callWindow ? `${id}:${callWindow}` : id)))

const MAX_BYTES = 4 * 1024 * 1024
/** The hash is passed to the helper as an argument, so only plain characters are allowed. */
const HASH = /^[!-~]{1,200}$/

export interface ScreenLine {
  text: string
  /** The place in the window, from 0 to 1, measured from the left and from the top. */
  x: number
  y: number
  /** How sure the reader is, from 0 to 1. */
  confidence: number
}

export interface ScreenFrame {
  /** Identifies the picture; empty when there is none. */
  hash: string
  /** The picture is the same as the last one, so its text was not read again. */
  isUnchanged: boolean
  lines: ScreenLine[]
  /** The title of the window, or the name of its application when it has none. */
  window: string
  /** No meeting application was on the screen, so the window in front was read. */
  isFront: boolean
  /** A code, such as "no_window" or "timeout". Empty when the frame could be read. */
  error: string
  /** For the log. */
  remark: string
}

interface FrameRequest {
  languages: string[]
  previousHash: string
  allowFront: boolean
  timeoutMs: number
  /** Aborting this signal stops the helper at once. */
  signal: AbortSignal
}

/** Never throws: when something goes wrong, the frame's `error` says what. */
export async function captureFrame(request: FrameRequest): Promise<ScreenFrame> {
  const helper = findHelperProgram('OmbrelScreenOCR')
  if (!helper) return readFrame({ error: 'helper_missing' })
  const { languages, previousHash, allowFront, timeoutMs, signal } = request
  const args = ['--apps', APPS.join(','), '--langs', languages.join(',')]
  if (previousHash) args.push('--prev', previousHash)
  if (allowFront) args.push('--front')
  // Some programs can't even be started, such as one that was built for another processor.
  return readFrame(
    await answerOf(helper, args, timeoutMs, signal).catch((failure) => ({ error: codeOf(failure) })),
  )
}

/** Runs the helper and returns what it printed, once its process has ended. */
function answerOf(
  helper: string,
  args: string[],
  timeoutMs: number,
  signal: AbortSignal,
): Promise<Record<string, unknown>> {
  return new Promise((resolve) => {
    let isLate = false
    const options = { maxBuffer: MAX_BYTES, killSignal: 'SIGKILL' } as const
    const running = execFile(helper, args, options, (failure, output) => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      const printed = parsedJson(output)
      // A helper that failed may have printed the reason.
      if (isRecord(printed)) resolve(printed)
      else if (isLate) resolve({ error: 'timeout' })
      else resolve({ error: failure ? codeOf(failure) : 'unreadable' })
    })
    const end = () => {
      running.kill('SIGKILL')
      // Programs that the helper has started may live on and keep these streams open.
      running.stdout?.destroy()
      running.stderr?.destroy()
    }
    const timer = setTimeout(() => {
      isLate = true
      end()
    }, timeoutMs)
    signal.addEventListener('abort', end)
  })
}

/** Returns a short reason. The failure's own message is the whole command line, which tells the user nothing. */
function codeOf({ signal, code }: { signal?: string | null; code?: unknown }): string {
  return code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER' ? 'helper: too much text' : `helper: ${signal ?? code}`
}

function readFrame(answer: Record<string, unknown>): ScreenFrame {
  const { hash, unchanged, lines, window, app, front_window, image, how, error, ocr_error } = answer
  const size = list(image).map(number).join('x')
  return {
    hash: HASH.test(onlyText(hash) ?? '') ? text(hash) : '',
    isUnchanged: flag(unchanged),
    lines: list(lines).map(record).map(readLine),
    window: inOneLine(onlyText(window) || text(onlyText(app))),
    isFront: flag(front_window),
    error: text(onlyText(error)),
    remark: `image=${size}${how ? `/${text(how)}` : ''}${ocr_error ? ` ocr_error=${text(ocr_error)}` : ''}`,
  }
}

function readLine({ t, x, y, c }: Record<string, unknown>): ScreenLine {
  return {
    text: inOneLine(text(onlyText(t))),
    x: number(x),
    y: number(y),
    confidence: c === undefined ? 1 : number(c),
  }
}
