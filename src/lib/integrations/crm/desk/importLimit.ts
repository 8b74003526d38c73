/** A larger import is refused rather than cut: it would lose people but look complete. */
export const CRM_IMPORT_MAX_CHARS = 500_000
