// What Home leaves out for now: each part appears once the core answers it and the screens that it opens exist.

import { hasLanded } from '../../src/shared/contract/to-come.ts'
import { hasDialog } from '../app/built-screens.ts'

export const OFFERED = {
  captureLine: hasLanded('home:captureStats'),
  firstSteps: hasLanded('agents:list') && hasDialog('tools'),
}
