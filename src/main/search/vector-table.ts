/** Where the vectors lie, each under the id of its chunk. */
export interface VectorTable {
  insert(id: bigint, vector: Float32Array): void
  remove(id: bigint): void
  /** Only among the chunks that the filter selects. */
  nearest(vector: Float32Array, count: number, filter: Filter | null): { id: number; distance: number }[]
}

/** A condition on the columns of `chunks`. */
export interface Filter {
  sql: string
  values: string[]
}
