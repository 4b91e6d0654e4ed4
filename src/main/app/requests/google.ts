import type { GoogleRequests } from '../../../shared/contract/google.ts'
import { text } from '../../../shared/untrusted.ts'
import { getGoogleProxy, setGoogleProxy } from '../../foundation/settings.ts'
import type { HandlersOf } from './handlers.ts'

export const googleHandlers = {
  'google:proxy': getGoogleProxy,
  'google:setProxy': (proxy) => setGoogleProxy(text(proxy)),
} satisfies HandlersOf<GoogleRequests>
