import { join } from 'node:path'

/** The folder with the stand-ins for the programs that come with Ombrel, such as the Google tool. */
export const STAND_IN_RESOURCES = join(import.meta.dirname, '../../stand-ins/resources')
