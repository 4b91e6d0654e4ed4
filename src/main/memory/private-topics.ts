// Health and money: Ombrel learns about them only when the user asks it to, and speaks of them only when they are asked about.

import type { MemoryEntry } from '../../shared/contract/memory.ts'

type MaybePrivate = Pick<MemoryEntry, 'topic' | 'sensitive'>

/** Parts of words, so that "diagnos" stands for the diagnosis too. An investigation is no investment, though. */
const QUESTIONS = {
  health: anyOf(
    '健康 身体 体检 医生 医院 看病 药 病 症状 血压 血糖 睡眠 失眠 怀孕 心理 焦虑 过敏 ' +
      'health doctor hospital medic symptom diagnos pregnan therap anxiety sleep blood allerg',
  ),
  money: anyOf(
    '钱 工资 薪 收入 奖金 投资 股票 基金 理财 贷款 房贷 欠 债 保险 税 存款 预算 花了多少 money salary pay(?!load) ' +
      'income bonus invest(?!ig) stock(?!holm) portfolio loan mortgage debt insurance (?<!syn)tax savings budget',
  ),
}
const PRIVATE_TOPICS = ['health', 'money'] as const

function anyOf(stems: string): RegExp {
  return new RegExp(stems.replaceAll(' ', '|'), 'i')
}

export function isSensitive({ topic, sensitive }: MaybePrivate): boolean {
  return sensitive === true || isPrivateTopic(topic)
}

function isPrivateTopic(topic: MaybePrivate['topic']): boolean {
  return PRIVATE_TOPICS.some((one) => one === topic)
}

/**
 * What marks a memory as private once it is changed. Whoever changes it need not know that it is: an answer may file it under
 * another topic, or tell less of it. Only the user takes the marks away, in its file.
 */
export function privacyAfter(old: MaybePrivate | undefined, change: MaybePrivate): MaybePrivate {
  const keepsTopic = isPrivateTopic(old?.topic) && !isPrivateTopic(change.topic)
  return {
    topic: keepsTopic ? old?.topic : (change.topic ?? old?.topic),
    sensitive: old?.sensitive || change.sensitive || undefined,
  }
}

/** Whether a question is about health or money. */
export function sensitiveQuery(question: string): boolean {
  return PRIVATE_TOPICS.some((topic) => QUESTIONS[topic].test(question))
}

/** Whether a question is about health when this memory is, or about money when this one is. */
export function asksForTopicOf(question: string): (memory: MaybePrivate) => boolean {
  const asked = PRIVATE_TOPICS.filter((topic) => QUESTIONS[topic].test(question))
  return ({ topic }) => asked.some((one) => one === topic)
}
