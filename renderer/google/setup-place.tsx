// Shows the panel in the chat while the user sets up Google Workspace. Its code is only loaded then.

import { Suspense, useEffect } from 'react'
import { lateScreen } from '../app/late-screen.tsx'
import type { SetupPanelProps } from './setup-panel.tsx'
import { followSetup, useSetup } from './use-setup.ts'

const Panel = lateScreen<SetupPanelProps>(async () => (await import('./setup-panel.tsx')).SetupPanel)

export function SetupPlace({ onSend }: Pick<SetupPanelProps, 'onSend'>) {
  const setup = useSetup(({ snapshot }) => snapshot)
  useEffect(followSetup, [])
  return <Suspense>{setup?.active && <Panel setup={setup} onSend={onSend} />}</Suspense>
}
