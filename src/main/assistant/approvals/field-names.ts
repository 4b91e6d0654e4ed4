// What the fields of a call are called on its card. The names also serve tools that Ombrel doesn't know, so they say no
// more than the words in the call. No two fields share a name, so that none passes for another.

import type { InterfaceLanguage, Texts } from '../../../shared/interface-language.ts'

const NAMES: Record<string, Texts> = {
  // What the ids in a call stand for.
  event: { en: 'event', zh: '日程' },
  'on now': { en: 'until now', zh: '原来的时间' },
  'every date from': { en: 'every date from', zh: '整个系列，从' },
  'others of this name': { en: 'others of this name', zh: '其他同名日程' },
  reminder: { en: 'reminder', zh: '提醒' },
  'says now': { en: 'says now', zh: '现在的内容' },
  gone: { en: 'no longer there', zh: '不再有' },
  'in the list': { en: 'in the list', zh: '所在列表' },
  guests: { en: 'guests', zh: '参加的人' },
  'invited by you': { en: 'invited by you', zh: '你邀请的人' },
  'no longer invited': { en: 'no longer invited', zh: '不再受邀' },
  'guests will read': { en: 'guests will read', zh: '参加的人会看到' },
  file: { en: 'file', zh: '文件' },
  'file of somebody else': { en: 'file of somebody else', zh: '别人的文件' },
  folder: { en: 'folder', zh: '文件夹' },
  'whole folder': { en: 'whole folder', zh: '整个文件夹' },
  'folder of somebody else': { en: 'folder of somebody else', zh: '别人的文件夹' },
  'found as': { en: 'found as', zh: '查到的是' },
  'goes to': { en: 'goes to', zh: '收件人' },
  'answers go to': { en: 'answers go to', zh: '回复会发给' },
  'the mail': { en: 'the mail', zh: '邮件内容' },
  'also in it': { en: 'also in it', zh: '邮件里还有' },
  attached: { en: 'attached', zh: '附带的文件' },

  // Mails and other messages.
  to: { en: 'to', zh: '发给' },
  cc: { en: 'cc', zh: '抄送' },
  bcc: { en: 'bcc', zh: '密送' },
  from: { en: 'from', zh: '来自' },
  subject: { en: 'subject', zh: '主题' },
  body: { en: 'body', zh: '正文' },
  raw: { en: 'raw', zh: '原文' },
  draft: { en: 'draft', zh: '存为草稿' },
  attachments: { en: 'attachments', zh: '附件' },
  message: { en: 'message', zh: '消息' },
  message_id: { en: 'message id', zh: '消息 ID' },
  thread_id: { en: 'thread id', zh: '会话 ID' },
  channel: { en: 'channel', zh: '频道' },

  // Events and reminders.
  start: { en: 'start', zh: '开始' },
  end: { en: 'end', zh: '结束' },
  start_date: { en: 'start date', zh: '开始日期' },
  end_date: { en: 'end date', zh: '结束日期' },
  date: { en: 'date', zh: '日期' },
  date_time: { en: 'date and time', zh: '日期和时间' },
  time: { en: 'time', zh: '时间' },
  time_zone: { en: 'time zone', zh: '时区' },
  location: { en: 'location', zh: '地点' },
  send_updates: { en: 'send updates', zh: '通知' },
  attendees: { en: 'attendees', zh: '受邀的人' },
  email: { en: 'email', zh: '邮箱' },
  display_name: { en: 'display name', zh: '显示的名字' },
  calendar_id: { en: 'calendar id', zh: '日历 ID' },
  event_id: { en: 'event id', zh: '日程 ID' },
  event_uid: { en: 'event uid', zh: '日程 UID' },
  due: { en: 'due', zh: '期限' },
  due_date: { en: 'due date', zh: '截止日期' },
  list_name: { en: 'list name', zh: '列表名称' },

  // Texts, files and whatever has a name.
  id: { en: 'id', zh: 'ID' },
  title: { en: 'title', zh: '标题' },
  name: { en: 'name', zh: '名称' },
  text: { en: 'text', zh: '文字' },
  content: { en: 'content', zh: '内容全文' },
  description: { en: 'description', zh: '说明' },
  summary: { en: 'summary', zh: '概要' },
  notes: { en: 'notes', zh: '备注' },
  heading: { en: 'heading', zh: '小标题' },
  tags: { en: 'tags', zh: '标签' },
  status: { en: 'status', zh: '状态' },
  priority: { en: 'priority', zh: '优先级' },
  type: { en: 'type', zh: '类型' },
  role: { en: 'role', zh: '角色' },
  url: { en: 'url', zh: '网址' },
  path: { en: 'path', zh: '路径' },
  file_id: { en: 'file id', zh: '文件 ID' },
  source: { en: 'source', zh: '来源' },
  language: { en: 'language', zh: '语言' },
  session_id: { en: 'session id', zh: '录音 ID' },
  replaces: { en: 'page', zh: '页面' },
  with_image: { en: 'with an earlier picture', zh: '附上之前的图片' },

  // Memories, follow-ups and meetings.
  topic: { en: 'topic', zh: '话题' },
  people: { en: 'people', zh: '相关的人' },
  sensitive: { en: 'sensitive', zh: '敏感内容' },
  state: { en: 'state', zh: '进展' },
  expires: { en: 'expires', zh: '到期日' },
  aliases: { en: 'aliases', zh: '搜索词' },
  action: { en: 'action', zh: '动作' },
  what: { en: 'what', zh: '事项' },
  kind: { en: 'kind', zh: '种类' },
  who: { en: 'who', zh: '涉及谁' },
  again: { en: 'again', zh: '重新提醒' },
  part: { en: 'part', zh: '哪一部分' },
  mode: { en: 'mode', zh: '方式' },
  wipe: { en: 'wipe', zh: '全部忘掉' },

  // Scheduled tasks.
  task: { en: 'task', zh: '哪个任务' },
  instruction: { en: 'instruction', zh: '要做的事' },
  spec: { en: 'timing', zh: '时间安排' },
  at: { en: 'at', zh: '时刻' },
  at_local: { en: 'local time', zh: '当地时间' },
  hh: { en: 'hour', zh: '小时' },
  mm: { en: 'minute', zh: '分钟' },
  days: { en: 'days', zh: '哪几天' },
  day: { en: 'day', zh: '几号' },
  dow: { en: 'weekday', zh: '星期几' },
  nth: { en: 'which one of the month', zh: '当月第几个' },
  n: { en: 'n', zh: '间隔' },
  agent: { en: 'agent', zh: '智能体' },
  workspace: { en: 'workspace', zh: '工作区' },
}

/** Returns the name of a field such as "start.dateTime" or "attendees[1].email". Unknown words stay as they are. */
export function nameOfField(path: string, language: InterfaceLanguage): string {
  return path.replace(/[^.[\]]+/g, (word) => {
    const key = word.replace(/(?<=[a-z])[A-Z]/g, (letter) => `_${letter.toLowerCase()}`).replaceAll('-', '_')
    return Object.hasOwn(NAMES, key) ? NAMES[key]![language] : word
  })
}
