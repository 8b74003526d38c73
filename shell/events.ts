/** The first argument of the shell's listeners. Some things don't happen when a listener says so. */
export class ShellEvent {
  defaultPrevented = false

  preventDefault(): void {
    this.defaultPrevented = true
  }
}
