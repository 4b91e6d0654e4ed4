// The instructions of the routines that every user begins with. The user can read and edit them, so they are written as
// the user would write them, without the names of tools. They only ask for reports, never for changes: after the
// assistant has read the calendar or mail, which contain other people's words, the user would have to approve each
// change.

const TRIPS = {
  en: "Tell me of a trip when it is new to you, and then only once I leave within 48 hours, so that I don't read of it every morning: look up the weather there for those dates, and add one line on what to pack. Keep a note of the trips you have told me of.",
  zh: '新的行程第一次看到就告诉我，之后只在 48 小时内出发时再说，免得我每天早上都看到同一趟：查好当地那几天的天气，再加一行该带什么。记下你已经告诉过我哪些行程。',
}

/** What earlier versions of the brief said in place of it, by which most trips came up only two days ahead. */
const EARLIER_TRIPS = {
  en: "So that I don't read of a trip every morning, tell me of it only when I leave in exactly 6 days or within 48 hours: look up the weather there for those dates, and add one line on what to pack.",
  zh: '为了不让我每天早上都看到同一趟行程，只在恰好还有 6 天出发，或 48 小时内出发时才说：查好当地那几天的天气，再加一行该带什么。',
}

/** Puts the present words into the instruction of a brief that an earlier version has written. */
export function withNewWords(instruction: string): string {
  return instruction.replace(EARLIER_TRIPS.en, TRIPS.en).replace(EARLIER_TRIPS.zh, TRIPS.zh)
}

export const MORNING_BRIEF = {
  en: `Be my executive assistant: write me one compact morning briefing in the language I usually write in. Look everything up first, in this order.

1. Calendar: list the events of my calendar from today through the next 7 days. Note today's meetings with their times. Flag tomorrow's first meeting if it starts before 9:30, and days packed with back-to-back meetings.
2. Travel: look among these events for trips to another city. ${TRIPS.en}
3. Mail: Gmail of the last 24 hours that is unread or important, and what has waited 2 days or more for my reply. At most 6 bullets, sender and need, time-sensitive first. A flight or hotel booked in one of these mails goes under Travel, however far ahead the trip is. If my mail is not connected, say so in one short line; never show me an error.
4. Commitments: from my latest meetings, at most 3 open items of mine that are overdue or due today.

Form: one headline, then short sections Today, Coming up, Travel, Mail, Commitments. Leave out every empty one and stay under 15 lines. Close with at most 3 lines that start with ">>> ", each a next step I can ask for with one click. If there is nothing to report, reply with exactly SKIP.`,
  zh: `当我的行政助理：给我写一份简洁的早间简报，用我平时写字的语言。先按下面的顺序把资料查全。

1. 日历：列出我日历里从今天起 7 天内的日程。写明今天各场会议的时间。明天第一场会议如果早于 9:30，或者哪天会议一场接一场，都提醒我。
2. 出行：看看这些日程里有没有去外地的行程。${TRIPS.zh}
3. 邮件：Gmail 里过去 24 小时未读或重要的邮件，以及等我回复已经 2 天以上的。最多 6 条，写明发件人和需要什么，紧急的在前。如果这些邮件里有订好的机票或酒店，不管多久以后出发，都放进「出行」。如果我的邮箱没有连接，用一句话说明就好，不要给我看报错。
4. 承诺：从我最近的会议里，最多列 3 件我还没做完、已经过期或今天到期的事。

格式：一行标题，然后是几个短小节：今天、接下来、出行、邮件、承诺。空的小节都不写，总共不超过 15 行。最后最多 3 行以 ">>> " 开头，每行是一个我点一下就能让你去做的下一步。如果没有可说的，只回复 SKIP。`,
}

export const EVENING_PREVIEW = {
  en: `Give me a short look at tomorrow, in the language I usually write in.

First list tomorrow's events from my calendar. If they take me to another city, look up the weather there and add a line about it.

Write 2 to 6 lines: tomorrow's meetings with their times, calling out an early first one; what is worth preparing tonight, if anything; and one warm closing line. If there are no meetings and no travel tomorrow, reply with exactly SKIP.`,
  zh: `简单说说我明天的安排，用我平时写字的语言。

先列出我日历里明天的日程。如果要去外地，查一下当地的天气，加一行说明。

写 2 到 6 行：明天的会议和时间，第一场很早的话要点出来；今晚有什么值得先准备的，也说一下；最后一句暖心的话。如果明天没有会议也没有出行，只回复 SKIP。`,
}

export const WEEKLY_RECAP = {
  en: `Write the recap of my week, in the language I usually write in.

Look through my meetings of the last 7 days, read the 3 to 5 most substantial ones, and see in my to-dos what got done.

Cover the meetings held, one line each with topic and key outcome; the decisions made; what was completed; and at most 3 things that are still open for next week. Stay under 20 lines, and write it so that I can use it as raw material for a weekly report. Report only what the meetings and the to-dos say.

End with the line ">>> Email me this recap", written in the language of the recap. If there were no meetings this week, reply with exactly SKIP.`,
  zh: `写一份我这一周的回顾，用我平时写字的语言。

看看我过去 7 天的会议，细读其中内容最多的 3 到 5 场，再看我的待办里完成了什么。

写清楚：开过的会议，每场一行，说明主题和主要结果；做出的决定；完成的事；以及最多 3 件留到下周的事。不超过 20 行，写得能直接当周报的素材。只写会议和待办里有的内容。

最后一行写 ">>> 把这份回顾发到我的邮箱"，用这份回顾的语言。如果这周没有会议，只回复 SKIP。`,
}
