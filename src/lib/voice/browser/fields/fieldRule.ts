export type ElementSet =
  | 'field'
  | 'value'
  | 'status'
  | 'focusedValidation'
  | 'namedValidation'
  | 'text'
  | 'editable'
  | 'dropdown'
  | 'dropdownOrList'
  | 'checkable'
  | 'radio'
  | 'stepper'
  | 'control'
  | 'link'

/** Which element an action may work on. It travels to the page, where `field.page.js` applies it. */
export interface FieldRule {
  /** The spoken name. Without one, the action is about the focused element. */
  query?: string
  /** Without one, whatever has the focus will do. */
  set?: ElementSet
  /** What the label is made of; "field" unless said. */
  label?: 'field' | 'short' | 'control' | 'link'
  /** What is writable is enabled too. */
  mustBe?: 'enabled' | 'writable'
  /** The word list that a label must stay clear of. */
  blockedBy?: 'field' | 'editing' | 'control'
  /** A blocked field that fits the name is not passed over: it refuses the action. */
  blockedMatchRefuses?: boolean
  /** Tell the `type` attribute, not the type that the element has. */
  typeAsWritten?: boolean
  focusAfterwards?: boolean
  /**
   * The action's code for each reason to refuse. Finding the field knows four: `none`, `unsupported` (outside the set),
   * `unsafe` (a blocked label) and `locked` (not as it must be; `unsafe` where there is no such code).
   */
  codes?: Record<string, string>
}
