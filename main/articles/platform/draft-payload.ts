import { type ArticleBlock, isText, walkBlocks } from '#common/articles/blocks.ts'
import { coverMissing, type GrowthArticle } from '#common/articles/records.ts'
import { renderWechat } from '#common/articles/render/index.ts'
import { codePointLength } from '#common/checks.ts'
import { Failure, sentenceOf } from '#common/failure.ts'
import { limiter } from '#common/queues.ts'
import { sha256 } from '../../sha256.ts'
import type { ImageImport, JpegMaker } from '../outside/images.ts'
import { isLostPicture } from '../store/pictures.ts'

const MOST_TITLE = 32
/** The platform's own limit for one draft. */
const MOST_PICTURES = 32
const IMPORTS_AT_ONCE = 4
/** Turns a picture's key into a URL while the article is rendered, because the renderer drops any other source. */
const KEYED = 'https://draft-picture.invalid/'

/** The request for a draft. */
export type DraftPayload = {
  accountId: string
  articleId: string
  revisionId: string
  /**
   * Idempotency key, derived from revision, account and intent: the cloud makes only one draft for it, however often
   * the request is sent.
   */
  requestKey: string
  title: string
  html: string
  /** The key of the cover among `images`. */
  cover: string
  images: Record<string, string>
  intent: string
}

/** Detects WebP and GIF by media type or magic bytes: many are saved under a name that ends in ".png" or ".jpg". */
const isForeign = (dataUrl: string) => /^data:image\/(?:(?:webp|gif);|\w+;base64,(?:UklGR|R0lGO))/.test(dataUrl)

const bytesOf = (dataUrl: string) => Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')

function keyOf(dataUrl: string): string {
  const [, type, data = ''] = /^data:image\/(png|jpeg);base64,([A-Za-z0-9+/]+={0,2})$/.exec(dataUrl) ?? []
  if (!type) throw new Error('Neither PNG nor JPEG')
  return `image-${sha256(Buffer.from(data, 'base64'))}.${type === 'png' ? 'png' : 'jpg'}`
}

/** Replaces the source of each picture. */
const withSources = (blocks: readonly ArticleBlock[], sources: ReadonlyMap<string, string>): ArticleBlock[] =>
  blocks.map(block => {
    if (isText(block)) return block
    const { src, children } = block
    return {
      ...block,
      ...(src !== undefined && { src: sources.get(src) }),
      ...(children && { children: withSources(children, sources) }),
    }
  })

/** Builds the request for a draft with all pictures, each of them once. */
export async function draftPayload(
  article: GrowthArticle,
  {
    accountId = article.accountId,
    intent = 'sync',
    imageImport,
    toJpeg,
  }: { accountId?: string | null; intent?: string; imageImport?: ImageImport; toJpeg?: JpegMaker } = {},
): Promise<DraftPayload> {
  const { articleId, revisionId, title, cover } = article
  if (!accountId) throw new Failure('请选择要同步的公众号')
  if (title.trim() === '' || codePointLength(title) > MOST_TITLE)
    throw new Failure('微信草稿标题最多 32 个字，请修改后同步')
  const front = cover?.src
  if (!front || isLostPicture(front)) throw new Failure(coverMissing)

  async function dataOf(src: string): Promise<string> {
    if (src.startsWith('data:')) return src
    if (!imageImport || !src.startsWith('https:') || isLostPicture(src))
      throw new Failure('图片尚未导入完成，请重新添加图片')
    return (await imageImport(src)).src
  }

  /** Official accounts take PNG and JPEG only. */
  async function keyed(src: string, data: string): Promise<[key: string, data: string]> {
    try {
      const taken = isForeign(data) && toJpeg ? await toJpeg(bytesOf(data)) : data
      return [keyOf(taken), taken]
    } catch (cause) {
      throw new Failure(`图片格式不支持同步：${nameOf(src)}，请换成 PNG 或 JPEG 图片`, { cause })
    }
  }

  const images: Record<string, string> = {}
  const keys = new Map<string, string>()
  const inTurn = limiter(IMPORTS_AT_ONCE)
  const inBody = [...walkBlocks(article.blocks)].flatMap(block => {
    const { src, alt } = isText(block) ? {} : block
    return src ? { src, alt } : []
  })
  const nameOf = (src: string) => {
    const place = inBody.findIndex(picture => picture.src === src)
    const alt = inBody[place]?.alt
    return place < 0 ? '封面' : `正文第 ${place + 1} 张图片${alt ? `“${alt}”` : ''}`
  }
  await Promise.all(
    [...new Set([...inBody.map(({ src }) => src), front])].map(src =>
      inTurn(async () => {
        const given = await dataOf(src).catch(cause => {
          throw new Failure(`${nameOf(src)}：${sentenceOf(cause, '图片链接暂时无法读取')}`, { cause })
        })
        const [key, data] = await keyed(src, given)
        images[key] = data
        keys.set(src, key)
      }),
    ),
  )
  if (Object.keys(images).length > MOST_PICTURES)
    throw new Failure(`微信草稿最多 ${MOST_PICTURES} 张图片（含封面），请删减后同步`)

  const sources = new Map([...keys].map(([src, key]) => [src, KEYED + key]))
  const drawn = renderWechat(
    { ...article, blocks: withSources(article.blocks, sources) },
    { includeTitle: false, wechatCompatible: true },
  )
  return {
    accountId,
    articleId,
    revisionId,
    requestKey: sha256([articleId, revisionId, accountId, intent].join(':')),
    title,
    html: drawn.replaceAll(`src="${KEYED}`, 'src="'),
    cover: keys.get(front) ?? '',
    images,
    intent,
  }
}
