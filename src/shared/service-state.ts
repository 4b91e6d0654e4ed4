// What the user is told while the local service doesn't answer. Every screen uses these words. None says that a recording is paused,
// since one that was running doesn't go on by itself.

import type { LocalServiceStatus } from './contract/daemon.ts'
import type { Texts } from './interface-language.ts'

export const SERVICE_STATES = {
  starting: {
    en: "Ombrel's background service is still starting — first launch can take a minute.",
    zh: 'Ombrel 的后台服务还在启动——第一次可能要一分钟。',
  },
  offline: {
    en: "Ombrel's background service is offline — no meeting can be recorded until it's back.",
    zh: 'Ombrel 的后台服务没有运行——恢复之前，无法记录会议。',
  },
}

/** Why nothing can be recorded now; null if the local service answers. */
export function serviceProblem({ reachable, isStarting }: LocalServiceStatus): Texts | null {
  return reachable ? null : SERVICE_STATES[isStarting ? 'starting' : 'offline']
}
