// The AI applications that can use Ombrel's own tools.

import type { WiredApp } from '../../shared/contract/ai-apps.ts'
import type { Flavor } from './own-entry.ts'

/** "~" stands for the home folder in all paths. */
export interface KnownApp extends Pick<WiredApp, 'id' | 'name' | 'description' | 'download'> {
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
    description: "Anthropic's desktop app. Best for meeting handoffs.",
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
    description: "Anthropic's CLI coding agent.",
    download: 'https://claude.com/product/claude-code',
    settings: ['~/.claude.json'],
    flavor: 'json',
    marks: ['~/.claude.json', '~/.claude'],
    notices: 'session',
  },
  {
    id: 'cursor',
    name: 'Cursor',
    description: 'AI code editor.',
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
    description: "OpenAI's CLI coding agent.",
    download: 'https://github.com/openai/codex',
    settings: ['~/.codex/config.toml', '~/.codex/config'],
    flavor: 'toml',
    marks: ['~/.codex'],
    notices: 'session',
  },
  {
    id: 'grok',
    name: 'Grok Build',
    description: "xAI's CLI coding agent.",
    download: 'https://docs.x.ai',
    settings: ['~/.grok/config.toml'],
    flavor: 'toml',
    marks: ['~/.grok'],
    notices: 'session',
  },
  {
    id: 'windsurf',
    name: 'Windsurf',
    description: "Codeium's AI IDE.",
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
    description: 'Autonomous coding agent.',
    download: 'https://cline.bot',
    settings: [`${CLINE}/settings/cline_mcp_settings.json`],
    flavor: 'json',
    marks: [CLINE],
    notices: 'live',
  },
  {
    id: 'zed',
    name: 'Zed',
    description: 'High-performance editor with AI.',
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
