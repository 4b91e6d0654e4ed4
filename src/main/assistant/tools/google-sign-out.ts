// Whether the user speaks of signing out of Google. Mentioning Google and removing something isn't enough: "Remove the Google
// Calendar event" must not end the connection.

import type { Turn } from '../turn.ts'

const GOOGLE = '(?:google|gws|gmail|谷歌)(?:\\s+workspace)?'
const SERVICE = '(?:\\s*(?:calendar|drive|docs|sheets|日历|云端硬盘|文档|表格))?'
/** What the connection is called. */
const CONNECTION =
  '(?:\\s*的?\\s*(?:account|connection|sign-?in|login|access|client|json|set-?up|project|登录|连接|账号|帐号|账户|授权|客户端|设置|项目))*'
/** Another noun after the name would be what the user means: "the Google invitation". */
const NOTHING_MORE =
  '(?=\\s*(?:$|[^\\s\\p{L}\\p{N}]|(?:and|again|please|now|completely|entirely|here|too|for|on this|from (?:ombrel|this|here|my mac))\\b|[吧了掉吗并和，]|一下))'

const ENGLISH =
  '\\b(?:(?:sign|log)(?: me| ombrel)?[ -]?out|disconnect|unlink|revoke|remove|forget|wipe|erase)(?:\\s+(?:of|from|my|the|your|me|ombrel|everything|all|about|access|to))*'
const CHINESE =
  '(?:退出|登出|断开|注销|取消(?:连接|授权|关联)|解绑|清除|删除|删掉|忘掉|忘记)(?:登录|连接|和|与|我的|掉|一下|全部|所有|的)*'

const SIGNS_OUT = new RegExp(
  `(?:${ENGLISH}|${CHINESE})\\s*${GOOGLE}${SERVICE}${CONNECTION}${NOTHING_MORE}|${GOOGLE}${CONNECTION}\\s*(?:给我|都|也)?\\s*(?:退出|登出|断开|注销|解绑|忘掉)`,
  'iu',
)

const FORGETS =
  /\b(?:forget|wipe|erase)\b|\bremove (?:the )?(?:client|everything|setup|json)\b|清除|删除|忘掉|忘记|全部/i

/** Whether the newest message says so in so many words. A question does too, so a model has to read it as well. */
export function speaksOfSigningOut({ said }: Turn): boolean {
  return SIGNS_OUT.test(said.at(-1) ?? '')
}

/** Whether the user's own Google project is to be forgotten too. */
export function speaksOfForgetting({ said }: Turn): boolean {
  return FORGETS.test(said.at(-1) ?? '')
}
