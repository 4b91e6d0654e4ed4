// Parts of Home that are not finished yet. Each appears by itself as soon as the core has its data and the screens that it opens
// exist.

import { hasLanded } from '../../src/shared/contract/to-come.ts'
import { hasDialog } from '../app/built-screens.ts'

export const OFFERED = {
  captureLine: hasLanded('home:captureStats'),
  firstSteps: hasLanded('agents:list') && hasDialog('tools'),
}
