/*
 * Shows one scene at a time behind the sign-in card and lets the user step or jump between them.
 * The index in `shown` drives everything: an effect marks that scene and its successor for loading
 * and, while moving, sets the timer for the next turn.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import { type IndustryName, industryScene } from '#ui/kit/drawings/index.ts'
import './login-backgrounds.css'

const industries: IndustryName[] = [
  '十大行业',
  '餐饮',
  '美业',
  '宠物',
  '汽车服务',
  '房产中介',
  '家装设计',
  '茶饮咖啡烘焙',
  '健身运动',
  '社区零售生鲜',
  '酒店民宿',
  '律师',
  '五金工厂',
  '保险经纪人',
  '教育培训',
  '舞蹈培训',
  '口腔诊所',
  '花店',
]
/**
 * Built once at module level, so each `Picture` stays the same component across renders and is not
 * remounted.
 */
export const loginBackgrounds = industries.map(name => ({ name, Picture: industryScene(name) }))

/**
 * Adding the length keeps a step back from going negative: with 18 scenes, `after(0, -1)` is 17
 * and `after(17, 1)` is 0.
 */
const after = (index: number, steps: number) => (index + steps + loginBackgrounds.length) % loginBackgrounds.length

/** Scenes of the trades behind the sign-in card, which take turns while `moving`. */
export function LoginBackgrounds({ moving }: { moving: boolean }) {
  const [shown, setShown] = useState(0)
  /** A scene is loaded one turn in advance, and then kept. */
  const [fetched, setFetched] = useState<ReadonlySet<number>>(new Set([0]))

  useEffect(() => {
    // `shown` is added as well, because a jump can reach a scene that was not loaded ahead:
    // choosing 5 from 0 adds 5 and 6.
    setFetched(now => new Set([...now, shown, after(shown, 1)]))
    if (!moving) return
    // Each change of `shown` clears the old timer, so a scene chosen by hand also stays for the
    // full four seconds.
    const timer = setTimeout(() => setShown(after(shown, 1)), 4000)
    return () => clearTimeout(timer)
  }, [shown, moving])

  return (
    <div className="login-backgrounds">
      {loginBackgrounds.map(
        ({ name, Picture }, index) =>
          fetched.has(index) && (
            <Picture key={name} label={index === shown ? `${name}从业者生成自己出镜的数字人短视频` : undefined} />
          ),
      )}
      <nav aria-label="登录背景选择">
        <button
          type="button"
          className="tool"
          aria-label="上一张背景"
          title="上一张背景"
          onClick={() => setShown(after(shown, -1))}
        >
          <ChevronLeft className="icon" />
        </button>
        {loginBackgrounds.map(({ name }, index) => (
          <button
            key={name}
            type="button"
            className="point"
            aria-label={`查看${name}背景，第${index + 1}张`}
            aria-pressed={index === shown}
            onClick={() => setShown(index)}
          />
        ))}
        <button
          type="button"
          className="tool"
          aria-label="下一张背景"
          title="下一张背景"
          onClick={() => setShown(after(shown, 1))}
        >
          <ChevronRight className="icon" />
        </button>
      </nav>
    </div>
  )
}
