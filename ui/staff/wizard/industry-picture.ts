/*
 * Finds the drawing for an industry by name, with '十大行业' as the picture for names not listed.
 */
import { type IndustryName, industryScene } from '#ui/kit/drawings/index.ts'

const pictures: Readonly<Record<string, IndustryName>> = {
  教育培训: '教育培训',
  摄影写真: '摄影写真',
  医疗健康: '口腔诊所',
  母婴家政养老: '母婴护理',
  企业服务: '企业服务',
  法律服务: '律师',
  家装家居: '家装设计',
}

export const industryPicture = (industry: string) => industryScene(pictures[industry] ?? '十大行业')
