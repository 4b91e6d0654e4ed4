// What the user is told while the local service doesn't answer and nothing is being recorded. Every screen uses these words.

import type { LocalServiceStatus } from './contract/daemon.ts'
import type { Texts } from './interface-language.ts'

export const SERVICE_STATES = {
  starting: {
    en: "Ombrel's background service is still starting — first launch can take a minute.",
    zh: 'Ombrel 的后台服务还在启动——第一次可能要一分钟。',
  },
  offline: {
    en: "Ombrel's background service is offline — meeting notes are paused until it's back.",
    zh: 'Ombrel 的后台服务没有运行——恢复之前，会议记录暂停。',
  },
}

/** Why nothing can be recorded now; null if the local service answers. */
export function serviceProblem({ reachable, isStarting }: LocalServiceStatus): Texts | null {
  return reachable ? null : SERVICE_STATES[isStarting ? 'starting' : 'offline']
}
