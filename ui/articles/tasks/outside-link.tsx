import { ExternalLink } from 'lucide-react'

/** Opens in the user's browser. */
export const OutsideLink = ({ url, children }: { url: string; children: string }) => (
  <a className="small outside" href={url} target="_blank" rel="noreferrer" title={url}>
    <span className="cut">{children}</span>
    <ExternalLink className="icon" />
  </a>
)
