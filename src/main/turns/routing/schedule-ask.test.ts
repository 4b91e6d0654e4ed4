import { expect, test } from 'vitest'
import { isScheduleAsk } from './schedule-ask.ts'

test('finds requests for scheduled tasks', () => {
  const asks = [
    '每天早上 9 点让 Claude 跑一下测试',
    '每周五 codex 汇总一下这周的 PR',
    '让 claude 每周一上午 10 点检查依赖更新',
    '晚上 11 点每天 @Claude 备份一下笔记',
    '每隔 2 小时让 antigravity 看一下 BTC 价格',
    '定期让 Claude 整理下载文件夹',
    '新建一个定时任务，名字叫 zz-b：每个工作日 23:50 让 Antigravity 用一句话告诉我今天星期几',
    'have codex run the test suite every night',
    'Every Friday, codex sums up the week',
    'schedule claude to run the tests tomorrow at 9',
    'schedule claude to run the tests on Friday',
    'create a routine: antigravity reads the news each morning',
    '取消那个定时任务',
    '把喝水提醒改到下午 3 点',
    '把这个定时任务换成 Claude 跑',
    '现在跑一次这个定时任务',
    'pause my morning reminder',
    'change the routine to run by Claude',
    '@codex update the changelog every Friday',
    '@claude 每天晚上 8 点总结一下今天的提交',
  ]
  expect(asks.filter((text) => !isScheduleAsk(text))).toEqual([])
})

test('takes no other request that speaks of a rhythm for one', () => {
  const others = [
    '让 claude 分析一下特斯拉每天的成交量',
    '让 claude 看看这个仓库的测试为什么失败',
    '我觉得 codex 比 claude 好用',
    'ask claude to analyse INTC and antigravity to summarise',
    'ask claude to fix the scheduling bug in calendar.ts',
    'have codex look at why the daily build is red',
    '@claude 这个函数为什么慢',
    'claude 做前端，codex 做后端',
    'what did we decide in the meeting at 3pm?',
    '',
    '@codex find out why the backup fails every night',
    '@claude 看看为什么每天晚上备份都失败',
    '@codex fix the job that runs every night at 2:00',
    '@claude translate "every Monday at 9"',
    '@codex write the weekly report',
    '@codex fix the weekly digest mail',
  ]
  expect(others.filter((text) => isScheduleAsk(text))).toEqual([])
})

test('the title of a scheduled task is enough', () => {
  expect(isScheduleAsk('把 zz-b 换成 Claude 跑', ['Morning brief', 'zz-b'])).toBe(true)
  expect(isScheduleAsk('Have claude run Morning Brief from now on', ['Morning brief'])).toBe(true)
  expect(isScheduleAsk('让 claude 看看周报', ['周报'])).toBe(true)
  expect(isScheduleAsk('@claude run Morning Brief', ['Morning brief'])).toBe(true)
  expect(isScheduleAsk('@codex what is in the news?', ['News'])).toBe(false)
  expect(isScheduleAsk('@claude 写一份周报', ['周报'])).toBe(false)
  expect(isScheduleAsk('让 claude 看看 ab 测试的结果', ['ab'])).toBe(false)
  expect(isScheduleAsk('let claude explain the newsreader', ['news'])).toBe(false)
})
