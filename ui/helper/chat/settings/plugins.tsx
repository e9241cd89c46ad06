/*
 * Frames the components that modules register for this slot and hands them `close`.
 */
import { Slots } from '../services/slots.tsx'

export const Plugins = ({ close }: { close(): void }) => (
  <section className="stack">
    <header>
      <h2>插件</h2>
      <p className="quiet">帮手的技能和工具。关掉之后，新的回答就不再用到它。</p>
    </header>
    <Slots name="settings.plugins.tab" props={{ close }} />
  </section>
)
