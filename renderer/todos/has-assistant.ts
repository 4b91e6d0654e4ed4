import { hasScreen } from '../app/built-screens.ts'

/** Without it nobody can be told what to remember, and of the scheduled tasks only the plain reminders run. */
export const HAS_ASSISTANT = hasScreen('chat')
