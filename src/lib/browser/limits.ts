/** Of one window. It bounds the memory of the views, also against a storm of pop-ups. */
export const MAX_TABS = 12
export const MAX_URL_LEN = 2048
export const MAX_TITLE_LEN = 512
