/** The path that a page has named, once it has passed one of the access tests. Throws what the page is told. */
export async function allowedPath(
  path: unknown,
  isAllowed: (path: string) => Promise<boolean>,
): Promise<string> {
  if (typeof path !== 'string' || !path) throw new Error('invalid path')
  if (!(await isAllowed(path))) throw new Error('path not allowed')
  return path
}
