// Health and money: Ombrel learns about them only when the user asks it to, and speaks of them only when they are asked about.

import { coerceTopic } from './memory-file.ts'

interface MaybePrivate {
  topic?: string
  sensitive?: boolean
}

export function isSensitive({ topic, sensitive }: MaybePrivate): boolean {
  return sensitive === true || ['health', 'money'].includes(coerceTopic(topic) ?? '')
}

/** Parts of words, so that "diagnos" stands for the diagnosis too. */
const STEMS =
  '健康 身体 体检 医生 医院 看病 药 病 症状 血压 血糖 睡眠 失眠 怀孕 心理 焦虑 ' +
  '钱 工资 薪 收入 奖金 投资 股票 基金 理财 贷款 房贷 欠 债 保险 税 存款 预算 花了多少 ' +
  'health doctor hospital medic symptom diagnos pregnan therap anxiety sleep blood ' +
  'money salary pay income bonus invest stock portfolio loan mortgage debt insurance tax savings budget'
const PRIVATE_QUESTION = new RegExp(STEMS.replaceAll(' ', '|'), 'i')

/** Whether a question is about health or money. */
export function sensitiveQuery(question: string): boolean {
  return PRIVATE_QUESTION.test(question)
}
