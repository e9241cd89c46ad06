import { Share2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import { customerRequest, workspaceScopeKey } from '../../shared/request.ts'
import { createPendingMemory, type Settled, usePendingRequest } from '../../shared/use-pending-request.ts'
import { checkedShareLink } from './share-link.ts'

type Share = { url: string }

/** Makes a page of everything a customer and the shop have said, for anybody who gets its address. */
export function CustomerShareButton({ customerId }: { customerId: string }) {
  const [memory, setMemory] = useState(createPendingMemory)
  // Whoever gives up an open request begins a new one.
  return (
    <ShareButton
      key={memory.id}
      {...{ customerId, memory }}
      onForget={() => setMemory(createPendingMemory())}
    />
  )
}
