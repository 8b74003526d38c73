/** The name under which a page offers the main process a function that ends its conversation. */
export const HANG_UP = 'tarquenHangUp'
