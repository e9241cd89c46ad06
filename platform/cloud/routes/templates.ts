/*
 * Lists packaging templates, renders their previews, hands out their packages and creates the jobs
 * that apply them. Previews are requested from `assets.derived` under a hash of the template's
 * look and example, and the list puts the same hash into the poster's URL. Download and
 * application both go through `packageOf`, so neither proceeds with a hash that differs from the
 * current package.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { findPackaging, PACKAGE_FORM, type Packaging, packagingTemplates } from '../catalog/packaging.ts'
import { originOf, type Routes, refusal, route } from '../core/route.ts'
import { sha256 } from '../core/secrets.ts'
import { paintCaptions } from '../studio/captions.ts'
import { ffmpeg, withWorkFolder } from '../studio/cutter.ts'
import { cutFilm } from '../studio/film.ts'
import { loadPicture, newSheet, pngOf } from '../studio/painter.ts'
import { segmentsOf } from '../studio/speech.ts'
import { ranged } from './assets.ts'
import { checkOrder } from './jobs.ts'

const size = { width: 540, height: 960 }
const CLIP_SECONDS = 4.8

/** A person's picture with room for a title: the wall behind is extended upwards. */
async function paintScene(person: string) {
  const [pen, picture] = await Promise.all([newSheet(size.width, size.height), loadPicture(person)])
  // Stretches the top 3 rows of the picture into a band 172 high. The picture is then drawn from
  // 170 down, covering the last 2 rows of the band so that no gap shows. Both are 600 wide and
  // start at -30, so 30 are cut off on either side of the 540 wide sheet.
  pen.drawImage(picture, 0, 0, picture.width, 3, -30, 0, 600, 172)
  pen.drawImage(picture, -30, 170, 600, 800)
  return pen
}

/** A JPEG of the template applied to its example; `person` is the file with the example's picture. */
async function templatePoster({ look, example: [, title, speech] }: Packaging, person: string) {
  const pen = await paintScene(person)
  // The poster shows only the first subtitle. A speech without segments passes `undefined` for it.
  const captions = await paintCaptions(size, { look, title }, segmentsOf(speech, CLIP_SECONDS)[0]?.text)
  pen.drawImage(captions.canvas, 0, 0)
  return pen.canvas.encode('jpeg', 86)
}

/** A film of the same, with a slow zoom. */
const templateClip = ({ look, example: [, title, speech] }: Packaging, person: string) =>
  withWorkFolder(async folder => {
    const [still, file] = [join(folder, 'scene.png'), join(folder, 'scene.mp4')]
    await writeFile(still, await pngOf(await paintScene(person)))
    // 4.8 seconds at 25 frames each are 120 frames, over which the zoom grows from 1 to 1 +
    // 119/2000, about 1.06. The view stays centred sideways, with a quarter of the spare height
    // above it. Doubling the size first makes the motion smoother, since `zoompan` moves by whole
    // pixels.
    const closer = `scale=2*iw:-1,zoompan=z=1+on/2000:x=(iw-iw/zoom)/2:y=(ih-ih/zoom)/4:d=${CLIP_SECONDS * 25}:s=540x960`
    await ffmpeg(['-i', still, '-vf', `format=yuv420p,${closer}`, '-preset', 'ultrafast', '-crf', 16, file])
    // Captions are added after the zoom, so they stay still while the scene behind them grows.
    const captions = { look, title, subtitles: segmentsOf(speech, CLIP_SECONDS) }
    return (await cutFilm({ seconds: CLIP_SECONDS, picture: { file, ...size }, captions })).bytes
  })

/** A hash of everything that the previews depend on. */
const versionOf = ({ look, example }: Packaging) => sha256(JSON.stringify([look, example]))

/** The packaging templates with URLs of their previews. */
export const listPackaging = (origin: string) =>
  packagingTemplates.map(template => {
    const preview = `${origin}/v1/templates/${template.entry.id}/preview`
    // The preview route doesn't read this hash. It makes the URL change with the look or example,
    // so a poster cached under the old URL isn't shown for the new one.
    const poster_url = `${preview}/poster?sha256=${versionOf(template)}`
    return { ...template.entry, preview: { poster_url, video_url: `${preview}/video` } }
  })

/** The package of a standard template. Fails if the client's hash is outdated. */
function packageOf(id: string, hash: unknown) {
  // The empty object lets an unknown id end in the same 404 as a template without a standard
  // package.
  const { entry, archive } = findPackaging(id) ?? {}
  if (!entry?.standard || !archive) throw refusal(404, '模板不存在或已下架')
  const { content_sha256 } = entry.standard
  if (hash !== content_sha256) throw refusal(409, '所选模板已更新，请重新选择后生成')
  return { archive, identity: { template_id: id, content_sha256 } }
}

/** Packaging templates: their previews, packages and application. */
export const templateRoutes: Routes = core => {
  const { jobs, assets } = core

  return [
    route({
      method: 'GET',
      path: '/v1/packaging-templates',
      handle: call => ({ schema_version: 1, templates: listPackaging(originOf(call)) }),
    }),
    route({
      method: 'GET',
      path: '/v1/templates/<slug>/preview/<what>',
      open: true,
      async handle({ params: { slug, what }, headers }) {
        const template = findPackaging(slug)
        if (!template) throw refusal(404, '模板预览不存在')
        const person = assets.shipped(`photo-edit/${template.example[0]}.webp`)
        const [format, make] = what === 'video' ? (['mp4', templateClip] as const) : (['jpg', templatePoster] as const)
        // The renderer is passed as a function, so it runs only if `assets.derived` calls it.
        return ranged(await assets.derived(versionOf(template), format, () => make(template, person)), headers.range)
      },
    }),
    route({
      method: 'GET',
      path: '/v1/templates/<slug>/download-info',
      handle({ user, params: { slug }, query }) {
        const { archive, identity } = packageOf(slug, query.get('sha256'))
        const filename = `${slug}.zip`
        // Only assets have signed links, so the package is copied to one.
        const details = { owner: user.id, listed: false, kind: 'template_package', name: filename }
        const { id } = assets.fromBytes(archive, details, { format: 'zip', duration: 0 })
        return { ...identity, filename, path: assets.ticket(user.id, id).path }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/templates/<slug>/apply',
      create: true,
      handle({ user, params: { slug }, body, key }) {
        // An outdated hash is refused here, before the order is checked or a paid job is created.
        const manifest = { ...PACKAGE_FORM, ...packageOf(slug, body.expected_sha256).identity }
        checkOrder(core, user.id, body)
        // The order of the spread matters: the body may replace the volume of 0.12, but the
        // template and manifest come after it, so a client can't override the package that was
        // just checked.
        const request = { bgm_volume: 0.12, ...body, packaging_template: slug, standard_package: { manifest } }
        return jobs.view(jobs.create({ owner: user.id, kind: 'standard_packaging', key, request, paid: true }))
      },
    }),
  ]
}
