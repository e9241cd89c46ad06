/*
 * Draws the optional text fields about a store or a product and the checkbox for using "我的资料". It
 * keeps no state: the brief comes in, each keystroke goes out through onType with the name of its
 * field, and the parent has to pass the changed brief back for the text to appear.
 */
import type { ReactNode } from 'react'
import type { CommerceBrief } from '#ui/creation/model/form/form.ts'
import { Checkbox, Field, Input, Textarea } from '#ui/kit/parts/index.ts'
import type { BriefField } from '../rules.ts'

/**
 * BriefPart reads the same five keys from either entry, so a key added to one belongs in the other
 * as well.
 */
const wording = {
  store: {
    title: '门店与服务信息',
    name: '门店名称',
    told: '实际服务、招牌与特色',
    telling: '描述你的门店服务',
    example: '例如经营类型、实际提供的服务、希望重点展示的空间。没有的信息可留空。',
  },
  product: {
    title: '商品与卖点信息',
    name: '商品名称',
    told: '真实卖点、规格与特色',
    telling: '描述你的商品',
    example: '补充商品名称、真实卖点与适用场景，不确定的材质或功效请勿填写。',
  },
}

type BriefPartProps = {
  number: string
  isStore: boolean
  brief: CommerceBrief
  /** What became of reading "我的资料". */
  hint: ReactNode
  onUseMyContext(use: boolean): void
  onType(field: BriefField, text: string): void
}

/** What the video may say about the store or the product. */
export function BriefPart({ number, isStore, brief, hint, onUseMyContext, onType }: BriefPartProps) {
  const { title, name, told, telling, example } = wording[isStore ? 'store' : 'product']
  // The fallback matters for a brief without the field: an undefined value would make React treat
  // the input as uncontrolled. The address has a control only for a store.
  const control = (field: BriefField) => ({
    value: brief[field] ?? '',
    onChange: ({ target }: { target: { value: string } }) => onType(field, target.value),
  })
  return (
    <section className="form-part brief-part">
      <header>
        <h2>
          <span className="number">{number}</span>
          {title}
        </h2>
        <span className="small quiet">（可选）</span>
      </header>
      <div>
        <Checkbox label="引用“我的资料”信息" checked={brief.useMyContext} onChange={onUseMyContext} />
        {hint && (
          <p className="small quiet" role="status">
            {hint}
          </p>
        )}
      </div>
      <Field label={name}>
        <Input {...control('businessName')} />
      </Field>
      {isStore && (
        <Field label="门店地址">
          <Input {...control('address')} />
        </Field>
      )}
      <Field label={told} className="telling">
        <Textarea aria-label={telling} placeholder={example} rows={4} {...control('description')} />
      </Field>
    </section>
  )
}
