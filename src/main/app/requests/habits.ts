/*
 * Gives a page the meeting defaults that the learned habits suggest for a title, which is read as
 * text.
 */
import type { HabitRequests } from '../../../shared/contract/habits.ts'
import { text } from '../../../shared/untrusted.ts'
import { meetingDefaults } from '../../memory/learning/habits.ts'
import type { HandlersOf } from './handlers.ts'

export const habitHandlers: HandlersOf<HabitRequests> = {
  'habits:meetingDefaults': (title) => meetingDefaults(text(title)),
}
