/** The first argument of the shell's listeners. With it, a listener can prevent some events' usual effect. */
export class ShellEvent {
  defaultPrevented = false

  preventDefault(): void {
    this.defaultPrevented = true
  }
}
