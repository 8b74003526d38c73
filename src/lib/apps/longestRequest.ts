/** The longest request, in characters, for what an app should show. The page's field has the same limit. */
export const LONGEST_REQUEST = 500
