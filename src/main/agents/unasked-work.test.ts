/*
 * Sets the address of the model server in the environment for each row and checks that unasked
 * work is allowed exactly when it isn't this machine.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { mayWorkUnasked } from './unasked-work.ts'

afterEach(() => void vi.unstubAllEnvs())

test.each([
  ['http://localhost:11434/v1', true],
  ['http://127.0.0.1:1234', true],
  ['http://[::1]:8080/v1', true],
  ['https://127.0.0.1.example/v1', false],
  ['https://models.example/v1?of=localhost', false],
  ['', false],
])('with a model server at "%s", agents only get what they are asked: %s', (address, isHere) => {
  vi.stubEnv('OMBREL_MODEL_URL', address)
  expect(mayWorkUnasked()).toBe(!isHere)
})
