// The AI applications that can use Ombrel's own tools.

import type { WiredApp } from '../../shared/contract/agents.ts'
import type { Texts } from '../../shared/interface-language.ts'
import type { Flavor } from './settings-files/own-entry.ts'

/** "~" stands for the home folder in all paths. */
export interface KnownApp extends Pick<WiredApp, 'id' | 'name' | 'download'> {
  description: Texts
  isRecommended?: true
  /** The settings files that the application reads, the preferred one first. */
  settings: [string, ...string[]]
  /** Files that the application doesn't read, although earlier versions of Ombrel wrote there. */
  formerSettings?: string[]
  flavor: Flavor
  /** The application is installed if any of these exists. */
  marks: string[]
  /** The name under which macOS opens the application. One that runs in a terminal or in an editor has none. */
  macName?: string
  /** When the application notices a change of its settings: at its next start, in its next session, or at once. */
  notices: 'restart' | 'session' | 'live'
}

const macApplication = (name: string) => [`/Applications/${name}.app`, `~/Applications/${name}.app`]

const CLINE = '~/Library/Application Support/Code/User/globalStorage/saoudrizwan.claude-dev'

/** In the order in which they are shown. */
export const KNOWN_APPS: readonly KnownApp[] = [
  {
    id: 'claude-desktop',
    name: 'Claude Desktop',
    description: {
      en: "Anthropic's desktop app. Best for meeting handoffs.",
      zh: 'Anthropic 的桌面应用，最适合交接会议。',
    },
    download: 'https://claude.ai/download',
    isRecommended: true,
    settings: ['~/Library/Application Support/Claude/claude_desktop_config.json'],
    flavor: 'json',
    marks: macApplication('Claude'),
    macName: 'Claude',
    notices: 'restart',
  },
  {
    id: 'claude-code',
    name: 'Claude Code',
    description: { en: "Anthropic's CLI coding agent.", zh: 'Anthropic 的命令行编程 agent。' },
    download: 'https://claude.com/product/claude-code',
    settings: ['~/.claude.json'],
    flavor: 'json',
    marks: ['~/.claude.json', '~/.claude'],
    notices: 'session',
  },
  {
    id: 'cursor',
    name: 'Cursor',
    description: { en: 'AI code editor.', zh: 'AI 代码编辑器。' },
    download: 'https://cursor.com/downloads',
    settings: ['~/.cursor/mcp.json'],
    flavor: 'json',
    marks: [...macApplication('Cursor'), '~/.cursor'],
    macName: 'Cursor',
    notices: 'restart',
  },
  {
    id: 'codex',
    name: 'Codex',
    description: { en: "OpenAI's CLI coding agent.", zh: 'OpenAI 的命令行编程 agent。' },
    download: 'https://github.com/openai/codex',
    settings: ['~/.codex/config.toml', '~/.codex/config'],
    flavor: 'toml',
    marks: ['~/.codex'],
    notices: 'session',
  },
  {
    id: 'grok',
    name: 'Grok Build',
    description: { en: "xAI's CLI coding agent.", zh: 'xAI 的命令行编程 agent。' },
    download: 'https://docs.x.ai',
    settings: ['~/.grok/config.toml'],
    flavor: 'toml',
    marks: ['~/.grok'],
    notices: 'session',
  },
  {
    id: 'windsurf',
    name: 'Windsurf',
    description: { en: "Codeium's AI IDE.", zh: 'Codeium 的 AI 开发环境。' },
    download: 'https://windsurf.com',
    settings: ['~/.codeium/windsurf/mcp_config.json'],
    flavor: 'json',
    marks: [...macApplication('Windsurf'), '~/.codeium/windsurf'],
    macName: 'Windsurf',
    notices: 'restart',
  },
  {
    id: 'cline',
    name: 'Cline',
    description: { en: 'Autonomous coding agent.', zh: '自主工作的编程 agent。' },
    download: 'https://cline.bot',
    settings: [`${CLINE}/settings/cline_mcp_settings.json`],
    flavor: 'json',
    marks: [CLINE],
    notices: 'live',
  },
  {
    id: 'zed',
    name: 'Zed',
    description: { en: 'High-performance editor with AI.', zh: '带 AI 的高性能编辑器。' },
    download: 'https://zed.dev',
    settings: ['~/.config/zed/settings.json'],
    formerSettings: ['~/Library/Application Support/Zed/settings.json'],
    flavor: 'zed',
    marks: [...macApplication('Zed'), '~/.config/zed'],
    macName: 'Zed',
    notices: 'live',
  },
]

/** Finds an application by its id or its name, however that is written. */
export function findApp(name: string): KnownApp | undefined {
  const wanted = inIdForm(name.trim())
  return KNOWN_APPS.find((app) => app.id === wanted || inIdForm(app.name) === wanted)
}

const inIdForm = (name: string) => name.toLowerCase().replace(/\s+/g, '-')
