export const Portrait = ({ name }: { name: string }) => (
  <span className="team-hub-portrait" aria-hidden="true">
    {[...name][0]?.toUpperCase()}
  </span>
)
