import { expect, onTestFinished, test, vi } from 'vitest'
import { isScheduleAsk, timingOf } from './schedule-ask.ts'

test('finds requests for scheduled tasks', () => {
  const asks = [
    '每天早上 9 点让 Claude 跑一下测试',
    '每天让 claude 跑一次测试',
    '每周五 codex 汇总一下这周的 PR',
    '让 @claude 每周一上午 10 点检查依赖更新',
    '晚上 11 点每天 @Claude 备份一下笔记',
    '每隔 2 小时让 antigravity 看一下 BTC 价格',
    '定期让 Claude 整理下载文件夹',
    '新建一个定时任务，名字叫 zz-b：每个工作日 23:50 让 Antigravity 用一句话告诉我今天星期几',
    'Every weekday at 9am have Claude check my open PRs',
    'have codex run the test suite every night',
    'Every Friday, codex sums up the week',
    'ask claude to review the repo at 7:30 every morning',
    'schedule claude to run the tests tomorrow at 9',
    'create a routine: antigravity reads the news each morning',
    '取消那个定时任务',
    '把喝水提醒改到下午 3 点',
    '把这个定时任务换成 Claude 跑',
    '现在跑一次这个定时任务',
    'cancel the scheduled task',
    'pause my morning reminder',
    'change the routine to run by @Claude',
  ]
  expect(asks.filter((text) => !isScheduleAsk(text))).toEqual([])
})

test('takes no other request that speaks of a rhythm for one', () => {
  const others = [
    '让 claude 分析一下特斯拉每天的成交量',
    '每周一的数据，@claude 分析一下',
    '让 claude 看看这个仓库的测试为什么失败',
    '让 claude 执行这个任务',
    '我觉得 codex 比 claude 好用',
    'ask claude to analyse INTC and antigravity to summarise',
    'ask claude to fix the scheduling bug in calendar.ts',
    'have codex look at why the daily build is red',
    '@claude 这个函数为什么慢',
    '@claude translate "every Monday at 9"',
    'claude 做前端，codex 做后端',
    'what did we decide in the meeting at 3pm?',
    '',
  ]
  expect(others.filter((text) => isScheduleAsk(text))).toEqual([])
})

test('the title of a scheduled task is enough, unless it is very short', () => {
  expect(isScheduleAsk('把 zz-b 换成 Claude 跑', ['Morning brief', 'zz-b'])).toBe(true)
  expect(isScheduleAsk('把 zz-b 换成 Claude 跑', ['Morning brief'])).toBe(false)
  expect(isScheduleAsk('Have claude run Morning Brief from now on', ['Morning brief'])).toBe(true)
  expect(isScheduleAsk('让 claude 看看周报', ['周报'])).toBe(true)
  expect(isScheduleAsk('让 claude 看看 ab 测试的结果', ['ab'])).toBe(false)
})

/** What rules make of a message. With "?", a model is asked first. */
function timing(text: string): string {
  const { isForLater, isSure } = timingOf(text)
  return (isForLater ? 'later' : 'now') + (isSure ? '' : '?')
}

test('a coming time at the beginning says when the work is to be done, and of any other one only a model is sure', () => {
  vi.useFakeTimers({ now: new Date(2026, 9, 5, 14) })
  onTestFinished(() => void vi.useRealTimers())
  const messages: Record<string, string[]> = {
    later: [
      'Tomorrow at 9am have claude delete temp.txt',
      'Tonight, @codex delete the old logs',
      '@claude next Monday, update the dependencies',
      '明天上午九点让 @claude 删除 临时.txt',
      '@claude 明天早上九点删掉 temp.txt',
      '让 @claude 10 分钟后删掉 temp.txt',
      '今晚让 @codex 跑一下测试',
    ],
    'later?': [
      '@codex delete temp.txt tomorrow at 9',
      '@codex delete temp.txt tomorrow',
      '@codex delete temp.txt in 10 minutes',
      '@codex on Friday, delete temp.txt',
      'At 5pm, have @codex run the tests',
      '@codex delete temp.txt at 18:00',
      '@codex delete temp.txt tonight!',
      '@codex 删掉 temp.txt，明天上午九点',
    ],
    'now?': [
      // For now.
      '@codex change the deadline in plan.md to Friday',
      '@claude move the release in CHANGELOG.md to next Tuesday',
      '@codex set the time of the job in cron.yaml to 18:00',
      '@codex change the date in plan.md from Friday to Sunday',
      '@claude fix the typo in the invitation for tomorrow',
      '@claude what is the weather tomorrow?',
      '@claude prepare the slides for Friday',
      "@claude tomorrow's slides need a title",
      '@codex why does the job of 18:00 fail?',
      '@codex 把 plan.md 里的截止日期改到周五',
      '@codex 把截止日期改成明天',
      '@claude 把发布日期推迟到下周二',
      '@claude 明天上午 10 点的演示稿帮我改一下',
      '@claude 帮我看看明天的天气',
      '@codex ändere die Frist in plan.md auf Freitag',
      '@claude wie wird das Wetter am Samstag?',
      // For later.
      '@claude check the logs tomorrow',
      '@codex delete temp.txt tomorrow, please',
      '@codex lösche temp.txt morgen um 9',
      'Morgen um 9 soll @codex temp.txt löschen',
      '@codex supprime temp.txt demain',
    ],
    now: [
      '@codex fix the header',
      '@claude yesterday at 9 the build failed, why?',
      '@claude sum up the meeting at 1pm',
      'Reply to Tom at 10:15 and let @claude check the draft',
      '@claude warum schlägt der Test fehl?',
      '@claude what came in this morning?',
    ],
  }
  const wrong = Object.entries(messages).flatMap(([when, texts]) =>
    texts.filter((text) => timing(text) !== when),
  )
  expect(wrong).toEqual([])
})
