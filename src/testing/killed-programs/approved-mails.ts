// A program for tests that crash Ombrel while it carries out approved actions. It runs until it is killed. With the argument
// "approve", it first approves two mails.

import { fileProposals } from '../../main/assistant/approvals/proposals.ts'
import { startQueueRunner } from '../../main/heartbeat/queue-runner.ts'
import { answerApprovalChip } from '../../main/turns/approvals/approval-chips.ts'
import { type Desktop, useDesktop } from '../../platform/desktop.ts'

useDesktop({
  application: { version: '1.2.3', locale: () => 'en' },
  on: () => {},
  power: { isOnline: () => true },
  windows: { all: () => [] },
} as unknown as Desktop)

const mailTo = (name: string) => ({
  name: 'call_skill',
  args: {
    skill_id: 'gws',
    tool_name: 'run',
    arguments: { service: 'gmail', helper: '+send', flags: { to: `${name}@acme.example`, subject: name } },
  },
})

if (process.argv[2] === 'approve') {
  const ids = fileProposals([mailTo('ann'), mailTo('bob')], 'check-in').map(({ id }) => id)
  await answerApprovalChip('act_ok', ids.join('.'))
}
startQueueRunner()
setInterval(() => {}, 1000)
