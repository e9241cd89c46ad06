/*
 * Puts a select for the number of rows on a page in front of the paging buttons of ListFoot. The
 * size is held by the caller, which gets each new choice through onSize.
 */
import { useState } from 'react'
import { NativeSelect } from '#ui/kit/parts/index.ts'
import { Options } from '../options.tsx'
import { ListFoot, type ListFootProps } from './record-table.tsx'

/**
 * The start value of usePageSize, 20, has to be among these.
 */
const sizes = [20, 50, 100].map(size => [String(size), String(size)] as const)

/** How many rows a page has, as the user chooses. */
export const usePageSize = () => useState(20)

export type SizedFootProps = ListFootProps & { size: number; onSize(size: number): void }

export const SizedFoot = ({ size, onSize, ...foot }: SizedFootProps) => (
  <div className="sized-foot">
    <span className="small quiet">每页显示</span>
    <NativeSelect aria-label="每页显示" value={String(size)} onChange={event => onSize(Number(event.target.value))}>
      <Options options={sizes} />
    </NativeSelect>
    <span className="small quiet">条</span>
    <ListFoot {...foot} />
  </div>
)
