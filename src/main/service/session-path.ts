/**
 * Where the local service answers for one session. Pages and models can name any: what they name stays one id, whatever
 * signs it holds.
 */
export function sessionPath(id: string, request: string): string {
  return `/v1/note-taker/${id.split('/').map(encodeURIComponent).join('/')}/${request}`
}
