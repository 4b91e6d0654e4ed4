// The skill for Google Workspace. Only the calendars work, and answer in the form of Google's interface.

import { calendarList, eventList } from '../../google/calendars.ts'
import { account } from '../account.ts'
import type { Skill } from './skill.ts'

export const google: Skill = {
  id: 'gws',
  name: 'Google Workspace',
  tools: {
    run: {
      about: "Calls Google's interface. Arguments: service, resource, method, params.",
      run: ({ service, resource, method, params }) => {
        const me = account()?.email ?? 'primary'
        const call = `${service} ${resource} ${method}`
        if (call === 'calendar calendarList list') return calendarList(me)
        if (call === 'calendar events list') return eventList((params ?? {}) as Record<string, unknown>, me)
        throw new Error(`Only calendars can be read here, not "${call}".`)
      },
    },
  },
}
