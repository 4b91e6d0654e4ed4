import { describe, expect, test, vi } from 'vitest'
import type { InterfaceLanguage } from '../interface-language.ts'
import { daysFromToday, dueDate, dueLabel } from './due-dates.ts'

const tuesday = new Date(2026, 8, 29, 10, 0)

describe('dueDate', () => {
  test.each([
    ['明天开会', '2026-09-30', undefined],
    ['后天交报告', '2026-10-01', undefined],
    ['大后天出差', '2026-10-02', undefined],
    ['Call Ann back tomorrow', '2026-09-30', undefined],
    ['今晚8点跑步', '2026-09-29', '20:00'],
    ['明晚约8点吃饭', '2026-09-30', '20:00'],
    ['明早8点的车', '2026-09-30', '08:00'],
    ['周五交周报', '2026-10-02', undefined],
    ['周一例会', '2026-10-05', undefined],
    ['下周三 review', '2026-10-07', undefined],
    ['下个礼拜天休息', '2026-10-11', undefined],
    ['Friday demo', '2026-10-02', undefined],
    ['next Monday sync', '2026-10-05', undefined],
    ['Lunch on fri', '2026-10-02', undefined],
    ['Buy sun cream Friday', '2026-10-02', undefined],
    ['10月3日续签', '2026-10-03', undefined],
    ['9月28日的会', '2026-09-28', undefined],
    ['9月1日的会', '2027-09-01', undefined],
    ['Oct 12 flight', '2026-10-12', undefined],
    ['Sept. 30th: rent', '2026-09-30', undefined],
    ['Dentist 10/7', '2026-10-07', undefined],
    ['3号交房租', '2026-10-03', undefined],
    ['3点开会', '2026-09-29', '15:00'],
    ['9点站会', '2026-09-30', '09:00'],
    ['明天中午12点半', '2026-09-30', '12:30'],
    ['明天下午四点给王芳打电话', '2026-09-30', '16:00'],
    ['明晚八点半开会', '2026-09-30', '20:30'],
    ['明天上午十一点二十五分', '2026-09-30', '11:25'],
    ['明天下午两点零五分', '2026-09-30', '14:05'],
    ['明天下午三点一刻', '2026-09-30', '15:15'],
    ['明天下午三点十个人开会', '2026-09-30', '15:00'],
    ['后天十二点吃饭', '2026-10-01', '12:00'],
    ['明天给出三点意见', '2026-09-30', undefined],
    ['tomorrow 4pm with Ben', '2026-09-30', '16:00'],
    ['tomorrow 12:05 am', '2026-09-30', '00:05'],
  ])('"%s" is due on %s', (text, date, time) => {
    const reading = dueDate(text, tuesday)
    expect([reading?.date, reading?.time]).toEqual([date, time])
  })

  test('names the words that fixed the day', () => {
    expect(dueDate('明天下午3点半开会', tuesday)).toEqual({ date: '2026-09-30', time: '15:30', hint: '明天' })
    expect(dueDate('11:15 standup', tuesday)?.hint).toBe('time only')
  })

  test.each([
    '更新简历',
    'Update the résumé',
    '坐5号线去3号楼',
    '整理下周日程',
    '查下周天气',
    'fri',
    'Plan next month',
    'Maybe 2 tickets',
    'Decide 3 names',
    'Ship version 13/45',
    '',
  ])('reads no day out of "%s"', (text) => {
    expect(dueDate(text, tuesday)).toBeNull()
  })

  test('on a Sunday, next week begins tomorrow', () => {
    expect(dueDate('下周一开会', new Date(2026, 9, 4, 20, 0))?.date).toBe('2026-10-05')
  })
})

describe('dueLabel', () => {
  test.each<[string, string | undefined, InterfaceLanguage, string, boolean]>([
    ['2026-09-30', undefined, 'zh', '明天', false],
    ['2026-10-02', '15:00', 'en', 'Fri 10/2 15:00', false],
    ['2026-10-05', undefined, 'en', 'Mon 10/5', false],
    ['2026-10-04', undefined, 'zh', '周日 10/4', false],
    ['2026-10-06', undefined, 'en', '10/6', false],
    ['2026-09-29', '09:30', 'en', 'Today 09:30', true],
    ['2026-09-29', '10:30', 'en', 'Today 10:30', false],
    ['2026-09-29', undefined, 'en', 'Today', false],
    ['2026-09-28', '09:00', 'en', '1d overdue · 9/28', true],
    ['2026-09-27', undefined, 'zh', '已过 2 天 · 9/27', true],
    ['2026-9-30', undefined, 'en', '2026-9-30', false],
  ])('the due date %s %s is shown in %s as "%s"', (date, time, language, text, overdue) => {
    expect(dueLabel(date, time, language, tuesday)).toMatchObject({ text, overdue })
  })

  test('counts a day of 23 or 25 hours as one', () => {
    vi.stubEnv('TZ', 'Europe/Berlin')
    expect(daysFromToday('2026-10-26', new Date(2026, 9, 24, 23, 30))).toBe(2)
    expect(daysFromToday('2026-03-30', new Date(2026, 2, 28, 0, 30))).toBe(2)
    expect(dueDate('后天', new Date(2026, 9, 24, 23, 30))?.date).toBe('2026-10-26')
    vi.unstubAllEnvs()
  })
})
