/** Enters a value as the newest of a table, and drops the oldest beyond `most`. */
export function rememberNewest<Key, Value>(
  table: Map<Key, Value>,
  key: Key,
  value: Value,
  most: number,
): void {
  table.delete(key)
  table.set(key, value)
  for (const oldest of table.keys()) if (table.size > most) table.delete(oldest)
}
