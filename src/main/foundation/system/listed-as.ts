// Under which name macOS asks for permissions and lists them. A program that was started in a terminal has those of the terminal,
// and so do the helper programs that it starts.

import { desktop } from '../../../platform/desktop.ts'
import type { InterfaceLanguage } from '../../../shared/interface-language.ts'

/**
 * The applications with a terminal, by what they set in `__CFBundleIdentifier` or `TERM_PROGRAM`. The latter says "vscode" in all
 * relatives of Visual Studio Code, so it doesn't count there.
 */
const TERMINALS = new Map([
  ['Apple_Terminal', 'Terminal'],
  ['com.apple.Terminal', 'Terminal'],
  ['iTerm.app', 'iTerm'],
  ['com.googlecode.iterm2', 'iTerm'],
  ['WarpTerminal', 'Warp'],
  ['dev.warp.Warp-Stable', 'Warp'],
  ['ghostty', 'Ghostty'],
  ['com.mitchellh.ghostty', 'Ghostty'],
  ['WezTerm', 'WezTerm'],
  ['com.github.wez.wezterm', 'WezTerm'],
  ['net.kovidgoyal.kitty', 'kitty'],
  ['org.alacritty', 'Alacritty'],
  ['com.microsoft.VSCode', 'Visual Studio Code'],
  ['com.todesktop.230313mzl4w4u92', 'Cursor'],
  ['com.exafunction.windsurf', 'Windsurf'],
  ['dev.zed.Zed', 'Zed'],
])

const TEXTS = {
  en: {
    named: (terminal: string) => `“${terminal}”`,
    unknown: 'the terminal from which you started Ombrel',
  },
  zh: {
    named: (terminal: string) => `「${terminal === 'Terminal' ? '终端' : terminal}」`,
    unknown: '启动 Ombrel 的那个终端',
  },
}

/** Returns what macOS shows in place of Ombrel, for use in a sentence; undefined if it shows Ombrel. */
export function listedAs(language: InterfaceLanguage): string | undefined {
  if (process.platform !== 'darwin' || desktop.application.isPackaged) return undefined
  const { __CFBundleIdentifier: bundle = '', TERM_PROGRAM: program = '' } = process.env
  const terminal = TERMINALS.get(bundle) ?? TERMINALS.get(program)
  const { named, unknown } = TEXTS[language]
  return terminal ? named(terminal) : unknown
}
