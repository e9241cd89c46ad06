/** A row of numbers with what they count. */
export const Figures = ({ rows }: { rows: readonly (readonly [label: string, value: number | string])[] }) => (
  <dl className="sheet growth-figures">
    {rows.map(([label, value]) => (
      <div key={label}>
        <dt className="quiet">{label}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
)
