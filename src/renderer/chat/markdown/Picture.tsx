import { Link } from './Link'
import { localFilePathFromHref } from './links/linkTargets'
import { useLocalPicture } from './useLocalPicture'

interface PictureProps {
  source: string
  label: string
}

/** A picture of a reply, if it lies on this computer. The window shows none from the web: those stay links. */
export function Picture({ source, label }: PictureProps) {
  const address = useLocalPicture(localFilePathFromHref(source))
  if (address) return <img src={address} alt={label} title={label || undefined} />
  return <Link href={source}>{label || source}</Link>
}
