/** Returns the path with "~" for the home folder, which would otherwise fill the line. */
export const pathFromHome = (path: string) => path.replace(/^\/(?:Users|home)\/[^/]+/, '~')
