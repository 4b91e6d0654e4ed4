/**
 * Returns the path of a request about one session. An id may come from a page or a model and contain any characters,
 * which are escaped. Callers must have refused ids that contain "..".
 */
export function sessionPath(id: string, request: string): string {
  return `/v1/note-taker/${id.split('/').map(encodeURIComponent).join('/')}/${request}`
}
