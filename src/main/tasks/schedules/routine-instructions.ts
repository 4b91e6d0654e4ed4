// The instructions of the routines that every user begins with. The user can read and edit them, so they are written as
// the user would write them, without the names of tools. They only ask for reports, never for changes: after the
// assistant has read the calendar or mail, which contain other people's words, the user would have to approve each
// change.

export const MORNING_BRIEF = `Be my executive assistant: write me one compact morning briefing in the language I usually write in. Look everything up first, in this order.

1. Calendar: list the events of my calendar from today through the next 7 days. Note today's meetings with their times. Flag tomorrow's first meeting if it starts before 9:30, and days packed with back-to-back meetings.
2. Travel: look among these events for trips to another city. So that I don't read of a trip every morning, tell me of it only when I leave in exactly 6 days or within 48 hours: look up the weather there for those dates, and add one line on what to pack.
3. Mail: Gmail of the last 24 hours that is unread or important, and what has waited 2 days or more for my reply. At most 6 bullets, sender and need, time-sensitive first. A flight or hotel booked in one of these mails goes under Travel, however far ahead the trip is. If my mail is not connected, say so in one short line; never show me an error.
4. Commitments: from my latest meetings, at most 3 open items of mine that are overdue or due today.

Form: one headline, then short sections Today, Coming up, Travel, Mail, Commitments. Leave out every empty one and stay under 15 lines. Close with at most 3 lines that start with ">>> ", each a next step I can ask for with one click. If there is nothing to report, reply with exactly SKIP.`

export const EVENING_PREVIEW = `Give me a short look at tomorrow, in the language I usually write in.

First list tomorrow's events from my calendar. If they take me to another city, look up the weather there and add a line about it.

Write 2 to 6 lines: tomorrow's meetings with their times, calling out an early first one; what is worth preparing tonight, if anything; and one warm closing line. If there are no meetings and no travel tomorrow, reply with exactly SKIP.`

export const WEEKLY_RECAP = `Write the recap of my week, in the language I usually write in.

Look through my meetings of the last 7 days, read the 3 to 5 most substantial ones, and see in my to-dos what got done.

Cover the meetings held, one line each with topic and key outcome; the decisions made; what was completed; and at most 3 things that are still open for next week. Stay under 20 lines, and write it so that I can use it as raw material for a weekly report. Report only what the meetings and the to-dos say.

End with the line ">>> Email me this recap", written in the language of the recap. If there were no meetings this week, reply with exactly SKIP.`
