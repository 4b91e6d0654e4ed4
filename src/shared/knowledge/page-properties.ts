/**
 * The properties that the user can set in the front matter of a page. The title and the tags are changed with requests of their
 * own, and all others only by the programs that wrote them.
 */
export const SETTABLE_PROPERTIES =
  'type source expires status owner due priority aliases summary project person company url date'.split(' ')

export const isSettable = (key: string) => SETTABLE_PROPERTIES.includes(key.toLowerCase())
