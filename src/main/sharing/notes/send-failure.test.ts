import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { GATEWAY_UNREACHED } from '../../gateway/online.ts'
import { SIGNED_OUT } from '../share-gateway.ts'
import { sendFailure } from './send-failure.ts'
import { NOT_TRANSLATED } from './translate-notes.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const REPORT = 'POST /v1/errors/report'

test('the developers learn why notes were not sent, unless the user can solve it alone', async () => {
  answer(REPORT, { status: 204 })
  const solvable = [SIGNED_OUT, GATEWAY_UNREACHED].map((texts) => new ErrorForUser(texts))
  const refused = ['Name at least one person besides yourself', 'At most 50 people'].map(
    (said) => new Error(said),
  )
  for (const error of [...solvable, ...refused]) sendFailure(error)
  sendFailure(new ErrorForUser(NOT_TRANSLATED))
  sendFailure(new Error('The page is broken'))
  const reported = () =>
    requests.filter(({ route }) => route === REPORT).map(({ body }) => JSON.parse(body).code)
  await vi.waitFor(() => expect(reported()).toEqual(['translation', 'send_failed']), 10_000)
})
