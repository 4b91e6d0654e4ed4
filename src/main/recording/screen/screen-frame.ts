// One look at the meeting's window. A helper takes the picture and reads its text; the core never sees the picture.

import { execFile } from 'node:child_process'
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

/** The meeting applications by their macOS identifier or name; after a colon, what tells a call from other windows. */
const APPS = [
  'us.zoom.xos',
  'com.microsoft.teams2',
  'com.microsoft.teams',
  'com.larksuite.larkApp',
  'Feishu',
  '飞书',
  'Lark',
  'com.cisco.webexmeetingsapp',
  'Webex',
  'com.tencent.meeting',
  'TencentMeeting',
  '腾讯会议',
  'com.google.Chrome:Meet',
  'com.microsoft.edgemac:Meet',
  'company.thebrowser.Browser:Meet',
  'com.brave.Browser:Meet',
  'com.apple.Safari:Meet',
  'com.tinyspeck.slackmacgap:Huddle',
]

const MAX_BYTES = 4 * 1024 * 1024
/** It is handed back to the helper as an argument. */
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
  /** Stands for the picture; empty when there is none. */
  hash: string
  /** The picture is the one before, and was not read again. */
  isUnchanged: boolean
  lines: ScreenLine[]
  /** The title of the window, else its application. */
  window: string
  /** No meeting application was on the screen, so the window in front was read. */
  isFront: boolean
  /** A code, such as "no_window" or "timeout"; empty when all went well. */
  error: string
  /** For the log. */
  remark: string
}

interface Look {
  languages: string[]
  previousHash: string
  allowFront: boolean
  timeoutMs: number
  /** Ends the look at once. */
  signal: AbortSignal
}

/** Never fails: whatever goes wrong is the frame's error. */
export async function captureFrame(look: Look): Promise<ScreenFrame> {
  const helper = findHelperProgram('OmbrelScreenOCR')
  if (!helper) return readFrame({ error: 'helper_missing' })
  const { languages, previousHash, allowFront, timeoutMs, signal } = look
  const args = ['--apps', APPS.join(','), '--langs', languages.join(',')]
  if (previousHash) args.push('--prev', previousHash)
  if (allowFront) args.push('--front')
  // The system refuses some programs at once, such as one for another processor.
  return readFrame(
    await answerOf(helper, args, timeoutMs, signal).catch((failure) => ({ error: codeOf(failure) })),
  )
}

/** Answers once the helper is gone. */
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
      // A helper that failed may have said why.
      if (isRecord(printed)) resolve(printed)
      else if (isLate) resolve({ error: 'timeout' })
      else resolve({ error: failure ? codeOf(failure) : 'unreadable' })
    })
    const end = () => {
      running.kill('SIGKILL')
      // What the helper has started may live on and hold them open.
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

/** The message of such a failure is the whole command line, which tells the user nothing. */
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
