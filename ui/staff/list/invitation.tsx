import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { Button } from '#ui/kit/parts/index.ts'

/** Faces that differ: nobody of them is hired yet. */
const candidates = ['b', 'a', 'e']

/** In place of the list before anybody is hired. */
export const StaffInvitation = ({ onCreate }: { onCreate(): void }) => (
  <section className="face staff-invitation">
    <div aria-hidden="true">
      {candidates.map(id => (
        <StaffPortrait key={id} id={id} size={96} />
      ))}
    </div>
    <h2>暂无数据</h2>
    <p>招一位懂你这行的 AI 员工：替你回复顾客、留下联系方式，随时在岗。</p>
    <Button variant="secondary" onClick={onCreate}>
      从行业模板挑选
    </Button>
  </section>
)
