// The list of the assistant's tools. Its order never changes, since the server caches the beginning of each request,
// which contains the tools.

import type { Tool, WritingTool } from '../tool.ts'
import { delegateToAgent } from './delegate.ts'
import { followUp } from './follow-up.ts'
import { GOOGLE_TOOLS } from './google-connection.ts'
import { addFileToKnowledge, saveToKnowledge } from './knowledge-tools.ts'
import { lunarCalendar } from './lunar-calendar.ts'
import { listRecentMeetings, readMeeting } from './meeting-tools.ts'
import { forgetMemory, saveMemoryTool } from './memory-tools.ts'
import { cancelScheduledTask, listScheduledTasks, runScheduledTask } from './schedules/existing-tasks.ts'
import { scheduleTask, updateScheduledTask } from './schedules/set-tasks.ts'
import { searchMemory } from './search-memory.ts'
import { searchWiki } from './search-wiki.ts'
import { callSkill, discoverSkills } from './skill-tools.ts'
import { addTodoTool, completeTodo, listTodosTool } from './todo-tools.ts'
import { updateMeeting } from './update-meeting.ts'
import { getWeather } from './weather.ts'

export const TOOLS: readonly Tool[] = [
  saveMemoryTool,
  forgetMemory,
  searchMemory,
  lunarCalendar,
  getWeather,
  listRecentMeetings,
  readMeeting,
  updateMeeting,
  searchWiki,
  scheduleTask,
  discoverSkills,
  callSkill,
  delegateToAgent,
  addTodoTool,
  completeTodo,
  listTodosTool,
  followUp,
  listScheduledTasks,
  updateScheduledTask,
  cancelScheduledTask,
  runScheduledTask,
  saveToKnowledge,
  addFileToKnowledge,
  ...GOOGLE_TOOLS,
]

const byName = new Map<string, Tool>()
for (const tool of TOOLS) {
  // Otherwise a tool without a name, or with the name of another one, would only be noticed by bad answers.
  if (!tool?.name || byName.has(tool.name)) {
    throw new Error(`[bot] malformed tool definition: ${JSON.stringify(tool)?.slice(0, 120)}`)
  }
  byName.set(tool.name, tool)
}

export function toolNamed(name: string): Tool | undefined {
  return byName.get(name)
}

/** Returns nothing for a tool that only reads, or that existed only in an earlier version of Ombrel. */
export function writingToolNamed(name: string): WritingTool | undefined {
  const tool = toolNamed(name)
  return tool?.writes ? tool : undefined
}
