const SHORTEST_QUESTION = 4
const SMALL_TALK =
  /^(?:hi|hello|hey|ok|okay|thanks?|thank you|yes|no|sure|好|好的|嗯+|谢谢|你好|哈+|行|可以|不用了?|再见|bye)[\s!！。.~]*$/i

/** Whether a message is only a greeting, thanks or the like, so that memories and pages can't help to answer it. */
export function isSmallTalk(message: string): boolean {
  const said = message.trim()
  return said.length < SHORTEST_QUESTION || SMALL_TALK.test(said)
}
