import type { GoogleService } from '../../src/shared/google-services.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'

/** Begins the set-up in the chat, for the sake of one service if one is named. */
export async function setUpGoogle(service?: GoogleService): Promise<void> {
  if (service) await ombrel.google.action('want', service).catch(() => {})
  useApp.getState().sendToChat({ text: '/setup google' })
}
