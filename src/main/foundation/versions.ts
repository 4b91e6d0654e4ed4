/**
 * Returns −1 when `a` is the older version, 1 when it is the newer one, and 0 when both are equal. A pre-release comes
 * before its release.
 */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [parse(a), parse(b)]
  for (const place of [0, 1, 2]) {
    const difference = (left.numbers[place] ?? 0) - (right.numbers[place] ?? 0)
    if (difference !== 0) return difference < 0 ? -1 : 1
  }
  if (left.preRelease === right.preRelease) return 0
  if (!left.preRelease) return 1
  if (!right.preRelease) return -1
  return left.preRelease < right.preRelease ? -1 : 1
}

function parse(version: string): { numbers: number[]; preRelease: string } {
  const [core = '', ...rest] = version.replace(/^v/, '').split('-')
  return {
    numbers: core.split('.').map((piece) => Number.parseInt(piece, 10) || 0),
    preRelease: rest.join('-'),
  }
}
