import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeProgram } from '../../testing/mac.ts'
import { findHelperProgram } from './helper-program.ts'

useFreshHome()
afterEach(() => vi.unstubAllEnvs())

test('OMBREL_RESOURCES names the folder of the helper programs, except for an installed build', () => {
  const resourcesFolder = join(homedir(), 'carried')
  const chosenFolder = join(homedir(), 'chosen')
  for (const folder of [resourcesFolder, chosenFolder]) writeProgram(join(folder, 'Helper'), '')
  const found = (isPackaged: boolean) => {
    useDesktop(createDesk({ isPackaged, resourcesFolder }))
    return findHelperProgram('Helper')
  }
  vi.stubEnv('OMBREL_RESOURCES', '')
  expect(found(false)).toBe(join(resourcesFolder, 'Helper'))
  vi.stubEnv('OMBREL_RESOURCES', chosenFolder)
  expect(found(false)).toBe(join(chosenFolder, 'Helper'))
  expect(found(true)).toBe(join(resourcesFolder, 'Helper'))
})
