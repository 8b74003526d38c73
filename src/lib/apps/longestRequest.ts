/** How many characters somebody may use to say what an app is to show. The page's field takes no more either. */
export const LONGEST_REQUEST = 500
