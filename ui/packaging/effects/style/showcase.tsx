import { Sheet } from '#ui/kit/parts/showcase/sheet.tsx'
import { StylePackagingPoster } from './poster.tsx'

/** For the page of all controls. */
export const StyleSheet = () => (
  <Sheet title="风格包装" wide>
    <div className="scenes">
      <StylePackagingPoster name="Vox风格" active={false} />
      <StylePackagingPoster name="手工剪纸拼贴风" active={false} />
      <StylePackagingPoster name="MG动画" active />
    </div>
  </Sheet>
)
