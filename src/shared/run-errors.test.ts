import { expect, test } from 'vitest'
import { runError, runErrorText } from './run-errors.ts'

test('pages show the reason for a refusal in the user’s language, and nothing for other errors', () => {
  const { message } = runError('copy_gone')
  expect(runErrorText(message, 'zh')).toBe('那份副本已经清理掉了（副本保留两天），没有可采用的了。')
  expect(runErrorText(`Error invoking 'workspaces:adoptRun': ${message} `, 'en')).toContain(
    'cleaned up already',
  )
  for (const other of ['run:toString', 'run:else', 'The run: copy_gone failed', 'Cancelled.']) {
    expect([other, runErrorText(other, 'en')]).toEqual([other, null])
  }
})
