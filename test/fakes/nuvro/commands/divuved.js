export const commands = {
  /** There is no other copy of the log to sync with. */
  '99 sync': () => console.log('Up to date.'),
}
