import { appendFileSync, mkdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { useAgents } from '../../testing/agent-turn.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { claudeUsage } from '../agents/skills/claude-usage.ts'
import type { Capability } from '../agents/skills/scan-skills.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { agentSkillsBody, refreshAgentSkillMemories } from './agent-skills.ts'
import { agentHaving, agentSkillsDoc, capKey, withoutCovered } from './agent-skills-text.ts'
import { deleteMemory, saveMemory } from './change-memories.ts'

useFreshHome()
useAgents()

const DAY_MS = 24 * 60 * 60_000

function write(path: string, text: string | object): string {
  const file = join(homedir(), path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, typeof text === 'string' ? text : JSON.stringify(text))
  return file
}
const skill = (folder: string, text = '') => write(`${folder}/SKILL.md`, text)

const used = (name: string, input = {}, at = Date.now()) => {
  const content = [{ type: 'tool_use', name, input }]
  return `${JSON.stringify({ timestamp: new Date(at).toISOString(), message: { content } })}\n`
}

test('what the agents can do is written down until the user corrects it, and comes back after they deleted it if it has changed', async () => {
  skill('.claude/skills/lumo-data', '---\nname: lumo-data\ndescription: >\n  Query\n  Lumo.\n---\n')
  skill('.claude/skills/lumo-data/scripts/nested')
  skill('.claude/skills/x/.venv/lib')
  skill('.claude/skills/ombrel')
  skill('Desktop/private')
  symlinkSync(join(homedir(), 'Desktop', 'private'), join(homedir(), '.claude', 'skills', 'private'))
  skill('.claude/skills/synced/unused', '---\nname: unused\n---')
  skill('.gemini/skills/pptx')
  write('.claude.json', {
    mcpServers: { lumo: { url: 'https://lumo.example/mcp?key=1' }, unallowed: { command: 'x' }, ombrel: {} },
  })
  write('.claude/settings.json', { permissions: { allow: ['mcp__lumo__list_tables'] } })
  write('.cursor/mcp.json', {
    mcpServers: {
      rooms: { command: '/usr/bin/env', args: ['ROOMS_KEY=k1', 'npx', '-y', 'rooms'] },
      desk: { command: 'npx', args: ['--api-key', 'k2', '-y', '@desk/server@2'] },
      far: { command: 'mcp-remote', args: ['https://far.example/mcp?key=k3'] },
    },
  })
  write('.codex/config.toml', '[mcp_servers."order desk"]\ncommand = "x"\n[mcp_servers."order desk".env]\n')
  await refreshAgentSkillMemories()
  const [, ...blocks] = agentSkillsBody().split('\n\n')
  expect(blocks).toEqual([
    'Claude Code [claude]\n- lumo-data: Query Lumo.\n- lumo (tool): MCP server at lumo.example',
    'Antigravity [gemini]\n- pptx',
    'Codex CLI [codex]\n- order desk (tool): MCP server',
    'Cursor Agent [cursor]\n- rooms (tool): MCP server (env npx)\n- desk (tool): MCP server (npx server@2)\n- far (tool): MCP server (mcp-remote)',
  ])

  await deleteMemory('agent-skills', 'user')
  await refreshAgentSkillMemories()
  expect(agentSkillsBody()).toBe('')
  skill('.cursor/skills/slides')
  await refreshAgentSkillMemories()
  expect(agentSkillsBody()).toContain('\n- slides')

  await saveMemory({ name: 'agent-skills', body: 'Never use slides.', by: 'user' })
  skill('.cursor/skills/sheets')
  await refreshAgentSkillMemories()
  expect(agentSkillsBody()).toBe('Never use slides.')
})

test('the days on which Claude Code used something are counted, and of a known log only what is new is read', async () => {
  const old = used('Skill', { skill: 'old' }, Date.now() - 60 * DAY_MS)
  const twice = used('Skill', { skill: 'office:PPTX' }) + used('Skill', { skill: 'pptx' })
  const log = write('.claude/projects/a/1.jsonl', `${old}"Skill" "tool_use"\n${twice}`)
  const yesterday = used('Skill', { skill: 'pptx' }, Date.now() - DAY_MS)
  write('.claude/projects/b/2.jsonl', `${'x'.repeat(6_000_000)}\n${yesterday}`)
  expect((await claudeUsage()).skill).toEqual(new Map([['pptx', 2]]))

  // If the beginning were read again, this would be noticed.
  writeFileSync(log, readFileSync(log, 'utf8').replaceAll('pptx', 'XXXX'))
  const call = used('mcp__lumo__list_tables')
  appendFileSync(log, call.slice(0, 40))
  await claudeUsage()
  appendFileSync(log, call.slice(40))
  const usage = await claudeUsage()
  expect(usage).toEqual({ skill: new Map([['pptx', 2]]), mcp: new Map([['lumo', 1]]) })

  utimesSync(log, 1, 1)
  await claudeUsage()
  expect(readFileSync(dataPath('cache', 'claude-usage.json'), 'utf8')).not.toContain('1.jsonl')
})

const capability = (name: string, agents: Capability['agents'], description = ''): Capability => ({
  kind: 'skill',
  name,
  description,
  agents,
  addedAt: 0,
})

test('what Ombrel can do itself is left out, and a name finds the agent that has it', () => {
  const { body } = agentSkillsDoc([
    capability('lumo-data', ['claude'], 'Query: all'),
    capability('notion-mcp', ['claude', 'cursor']),
  ])!
  const left = withoutCovered(body, new Set([capKey('Notion')]))
  expect(left).toEqual([
    { agent: 'claude', entries: [{ name: 'lumo-data', line: '- lumo-data: Query: all' }] },
  ])
  expect(['notion', 'Lumo Data', 'slack', 'MCP'].map((name) => agentHaving(body, name))).toEqual([
    'claude',
    'claude',
    undefined,
    undefined,
  ])
  const many = Array.from({ length: 80 }, (_, n) => capability(`s${n}`, ['claude'], 'x'.repeat(200)))
  const long = agentSkillsDoc([...many, capability('slides', ['cursor'])])!.body
  expect(long.length).toBeLessThanOrEqual(1800)
  expect(long).toContain('- slides')
})
