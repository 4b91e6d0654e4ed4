import type { NewMail } from './mailbox.ts'

interface SampleMail extends Omit<NewMail, 'at' | 'thread'> {
  hoursAgo: number
  /** The subject of the mail that this one answers. */
  inThread?: string
}

const INES = 'Ines Duarte <ines.duarte@harborline.example>'
const OWEN = 'Owen Tully <owen.tully@brightwater.example>'
const READ = ['INBOX']
const SENT = ['SENT']

/** The mails of somebody whose address is `me`. */
export const SAMPLE_MAILS = (me: string): SampleMail[] => [
  {
    hoursAgo: 74,
    from: me,
    to: OWEN,
    subject: 'Plan for your morning deliveries',
    text: "Hello Owen,\n\nthanks for the call. I'll send you a plan for the twelve docks by Friday.\n\nBest regards",
    labels: SENT,
  },
  {
    hoursAgo: 50,
    from: 'Dock News <news@docknews.example>',
    to: me,
    subject: 'Seven trends for your yard',
    text: 'Read all about yards in our newsletter.',
    html: '<h1>Seven trends for your yard</h1><p>Read all about yards in our <a href="https://docknews.example">newsletter</a>.</p>',
    labels: ['INBOX', 'CATEGORY_PROMOTIONS'],
    headers: { 'List-Unsubscribe': '<https://docknews.example/leave>' },
  },
  {
    hoursAgo: 28,
    from: '林志远 <lin.zhiyuan@lanhai.example>',
    to: me,
    subject: '上线时间',
    text: '您好，\n\n月底上线还来得及吗？请这周五之前给我一个答复。\n\n林志远',
    labels: READ,
  },
  {
    hoursAgo: 26,
    from: INES,
    to: me,
    subject: 'Pilot in Rotterdam',
    text: 'Hello,\n\nthanks for the offer. We like the three depots.\n\nInes',
    labels: READ,
  },
  {
    hoursAgo: 25,
    from: me,
    to: INES,
    subject: 'Re: Pilot in Rotterdam',
    inThread: 'Pilot in Rotterdam',
    text: 'Hello Ines,\n\nI am glad to hear that. Is there anything else that you need from us?\n\nBest regards',
    labels: SENT,
  },
  {
    hoursAgo: 5,
    from: INES,
    to: me,
    subject: 'Re: Pilot in Rotterdam',
    inThread: 'Pilot in Rotterdam',
    text: 'Hello,\n\ncould you tell me by tomorrow whether the sensors can be installed on a Saturday? Our depot is closed then.\n\nInes',
    html: '<p>Hello,</p><p>could you tell me by tomorrow whether the sensors can be installed on a <b>Saturday</b>? Our depot is closed then.</p><p>Ines</p>',
  },
]
