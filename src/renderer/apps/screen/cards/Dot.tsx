export const Dot = ({ color }: { color?: string | null }) => (
  <span className="apps-dot" style={color ? { backgroundColor: color } : undefined} aria-hidden />
)
