/** Per window. Limits the memory of the views, even if a page opens many pop-ups. */
export const MAX_TABS = 12
export const MAX_URL_LEN = 2048
export const MAX_TITLE_LEN = 512
