import { expect, test, vi } from 'vitest'
import { isForLater, isScheduleAsk } from './schedule-ask.ts'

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

test('what is wanted at a coming time is for later', () => {
  vi.useFakeTimers({ now: new Date(2026, 9, 5, 14) })
  const later = [
    '明天上午九点让 claude 删除 临时.txt',
    'Tomorrow at 9am have claude delete temp.txt',
    '@codex delete temp.txt tomorrow at 9',
    '@codex delete temp.txt tomorrow',
    '@codex delete temp.txt in 10 minutes',
    '@codex delete temp.txt at 18:00',
    '@claude 明天早上九点删掉 temp.txt',
    '让 claude 10 分钟后删掉 temp.txt',
    '@claude next Monday, update the dependencies',
  ]
  const now = [
    '@claude what is the weather tomorrow?',
    '@claude prepare the slides for Friday',
    "@claude tomorrow's slides need a title",
    '@claude 明天上午 10 点的演示稿帮我改一下',
    '@claude yesterday at 9 the build failed, why?',
    '@claude sum up the meeting at 1pm',
    'Reply to Tom at 10:15 and let @claude check the draft',
    '@codex why does the job of 18:00 fail?',
  ]
  expect(later.filter((text) => !isForLater(text))).toEqual([])
  expect(now.filter(isForLater)).toEqual([])
  vi.useRealTimers()
})
