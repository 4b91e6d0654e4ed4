// The assistant's own tools, in the order in which the model is told of them. The list never changes while Ombrel runs, so
// that the beginning of each request stays the same.

import { followUp } from './follow-up.ts'
import { addFileToKnowledge, saveToKnowledge } from './knowledge-tools.ts'
import { lunarCalendar } from './lunar-calendar.ts'
import { listRecentMeetings, readMeeting } from './meeting-tools.ts'
import { forgetMemory, saveMemoryTool } from './memory-tools.ts'
import {
  cancelScheduledTask,
  listScheduledTasks,
  runScheduledTask,
  scheduleTask,
  updateScheduledTask,
} from './schedule-tools.ts'
import { searchMemory } from './search-memory.ts'
import { searchWiki } from './search-wiki.ts'
import { callSkill, discoverSkills } from './skill-tools.ts'
import { addTodoTool, completeTodo, listTodosTool } from './todo-tools.ts'
import type { Tool, WritingTool } from './tool.ts'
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
]

const byName = new Map<string, Tool>()
for (const tool of TOOLS) {
  // A tool that the model can't call, or that hides another one, would only show in bad answers.
  if (!tool?.name || byName.has(tool.name)) {
    throw new Error(`[bot] malformed tool definition: ${JSON.stringify(tool)?.slice(0, 120)}`)
  }
  byName.set(tool.name, tool)
}

export function toolNamed(name: string): Tool | undefined {
  return byName.get(name)
}

/** Nothing for a tool that only reads, nor for one that is gone since an earlier version of Ombrel. */
export function writingToolNamed(name: string): WritingTool | undefined {
  const tool = toolNamed(name)
  return tool?.writes ? tool : undefined
}
