// Health and money are private: Ombrel remembers such things only when the user asks it to, and mentions them only when
// a question is about them.

import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { isUsersOwnSource } from '../../shared/memory-source.ts'

type MaybePrivate = Pick<MemoryEntry, 'topic' | 'sensitive'>

/**
 * Words that show what a question is about. Most are parts of words: "diagnos" finds "diagnosis" and "diagnosed". The
 * exceptions in brackets keep "invest" from finding "investigation", for example.
 */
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

/**
 * Whether the texts that sum up the memories may tell this. What Ombrel only guesses waits until it is confirmed, but what the user has
 * said counts at once, since it may correct what they tell.
 */
export function isTellable(memory: MemoryEntry): boolean {
  return (!memory.status || isUsersOwnSource(memory.source)) && !isSensitive(memory)
}

/**
 * Whether a memory belongs in the profile, if it may be told. What others have said about the user doesn't, since the profile has no room
 * to say so.
 */
export function isForProfile({ type, source }: MemoryEntry): boolean {
  return (type === 'user' || type === 'preference') && isUsersOwnSource(source)
}

function isPrivateTopic(topic: MaybePrivate['topic']): boolean {
  return PRIVATE_TOPICS.some((one) => one === topic)
}

/**
 * Returns the topic and the mark of a memory after a change. A private memory stays private, even when the change gives
 * it another topic or doesn't mention that it is private. Only the user can make it public, by editing its file.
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

/** Returns a function that tells whether a memory has a private topic that the question is about. */
export function asksForTopicOf(question: string): (memory: MaybePrivate) => boolean {
  const asked = PRIVATE_TOPICS.filter((topic) => QUESTIONS[topic].test(question))
  return ({ topic }) => asked.some((one) => one === topic)
}
