/*
 * Takes remixes from their materials to finished candidates in two journeys. The first starts from
 * a speaking video, kills the program midway, changes a shot and packages the result; the second
 * gets its script from a video and from a written suggestion, then retries one failed candidate.
 * Orders to the cloud hold, lose or fail chosen requests along the way. The charges counted at the
 * end show that none of this made anything be paid for twice.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { generateFilm } from '../packaging/moves.ts'
import { untilDraftsKept } from '../support/drafts.ts'
import { hurriedJourney } from '../support/journey-shared.ts'
import { addSample } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import { addMaterials, button, colourAt, filmed, goTo, openRemix, patient, press, said, savedFilm } from './moves.ts'

/**
 * The journeys tell the candidates apart by their text: 秒 stands on a finished one, 正在生成 on one
 * that is still being made.
 */
const candidates = ({ page }: RunningProgram) => page.getByRole('group', { name: '本次候选视频' }).getByRole('button')

hurriedJourney(
  'a remix is looked at while it is made, outlives a kill, and is changed',
  patient,
  async ({ program }) => {
    const { cloud } = program
    await openRemix(program)
    await program.page.getByLabel('选择口播视频').setInputFiles(join(samples, 'talk.mp4'))
    await said(program, 'talk.mp4')
    // Plain text under a photo's name: it must be refused with a sentence while the two films
    // beside it are accepted.
    const photo = join(program.home, 'IMG_0001.HEIC')
    writeFileSync(photo, 'not for browsers')
    await addMaterials(program, [
      photo,
      await filmed(program, '柜台.mp4', 'red', 6),
      await filmed(program, '面包.mp4', 'blue', 6),
    ])
    await said(program, '面包.mp4')
    await said(program, 'IMG_0001.HEIC：图片格式或大小不支持')

    // Keeps the third video unfinished, so that the kill below comes with two candidates ready and
    // one in the making.
    const held = cloud.order({ do: 'hold-jobs', kind: 'remix_3', stage: 'cutting' })
    const uploading = cloud.order({ do: 'delay', method: 'POST', path: '/v1/assets' })
    await press(program, '开始混剪')
    // The window is closed only after the upload has reached the cloud, so the question comes in
    // the middle of it.
    await uploading.met
    await program.dialogs.hold()
    program.closeWindow()
    await program.dialogs.answer('message', '留在此页')
    await said(program, '素材还在上传，还没有提交，请稍候')
    uploading.end()
    // Positions count from zero: this waits for two finished candidates.
    await candidates(program).filter({ hasText: '秒' }).nth(1).waitFor()
    await candidates(program).filter({ hasText: '正在生成' }).waitFor()
    await press(program, '播放媒体')
    await button(program, '暂停媒体').waitFor()
    await press(program, '静音')
    await press(program, '放大')
    const enlarged = program.page.getByRole('dialog').locator('video')
    // The sound was switched off before the video was enlarged, and must stay off in the dialog.
    expect(await enlarged.evaluate((film: HTMLVideoElement) => film.muted)).toBe(true)
    await press(program, '关闭弹窗')
    // It is also found again once another project was open meanwhile.
    await press(program, '新建项目')
    await said(program, '混剪视频会出现在这里')

    // A kill gives the program no chance to save, so the drafts must be kept by now.
    await untilDraftsKept(program)
    await program.kill({ browser: true })
    // Released while the program is down: the third video is finished without it, and all three
    // must be there after the new start.
    held.end()
    await program.startAgain()
    await openRemix(program)
    await press(program, '没做完的项目')
    await program.page.getByRole('menuitem').click()
    await expect.poll(() => candidates(program).filter({ hasText: '秒' }).count()).toBe(3)
    await candidates(program).first().click()
    await press(program, '调整镜头')
    const shot = program.page.getByRole('row', { name: /^02/ })
    // If this shot already showed 面包.mp4, the change below would change nothing and the colour at
    // the end would prove nothing.
    const before = await shot.getByRole('combobox').locator('option:checked').innerText()
    // This is the blue clip, the other one is red: the finished film must be blue within this
    // shot.
    await shot.getByRole('combobox').selectOption('面包.mp4')
    expect(before).not.toBe('面包.mp4')
    // The cloud gets the order but its answer is lost, and a question about a job is answered with
    // 503. The new version must appear all the same, for a single charge.
    const failing = [
      cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/remix/jobs/<id>/adjust' }),
      cloud.order({ do: 'answer', when: 'before', path: '/v1/remix/jobs/<id>', status: 503 }),
    ]
    await press(program, '保存并生成新版预览')
    await Promise.all(failing.map(({ met }) => met))
    // Three candidates and the new version, which is also the selected one.
    await expect.poll(() => candidates(program).filter({ hasText: '秒' }).count()).toBe(4)
    await program.page.getByRole('button', { name: /新版/, pressed: true }).waitFor()
    // Another remix would replace these videos.
    await press(program, '开始混剪')
    await press(program, '取消')
    await press(program, '使用此视频，前往特效包装')
    await program.page.waitForURL(/effects/)
    await generateFilm(program)
    // This time is within the second of three sentences.
    expect(await colourAt(await savedFilm(program), 3.5)).toBe('blue')
    // One remix pays for all three candidates, and the cancelled one adds nothing.
    expect(cloud.counts.chargesByKind).toEqual({ remix: 1, remix_adjust: 1, effects: 1 })
  },
)

hurriedJourney(
  'words are taken from a video or written, and one video is tried again',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await addSample(program, 'voice', 'voice.wav', '老板的声音')
    await openRemix(program)
    await press(program, /文本朗读/)
    await addMaterials(program, [
      await filmed(program, '柜台.mp4', 'red', 8),
      await filmed(program, '面包.mp4', 'blue', 8),
    ])
    await said(program, '面包.mp4')

    await press(program, '提取视频文案')
    await page.getByLabel('选择要提取文案的视频').setInputFiles(join(samples, 'talk.mp4'))
    // The order arrives but its answer is lost, and so is each lookup by key. The page can't learn
    // the outcome until both orders end.
    const unclear = [
      cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/remix/transcribe' }),
      cloud.order({ do: 'lose', when: 'before', path: '/v1/remix/jobs/by-key/<key>', times: 'all' }),
    ]
    await press(program, '提取文案')
    // The video is paid for by now: another one can be chosen, but not by a slip.
    await press(program, '重新选择视频')
    await press(program, '保留')
    for (const each of unclear) each.end()
    await press(program, '查询原提取请求')
    // The typed mark makes the text differ from what the cloud returned, so the check below shows
    // that the user's edit was kept.
    await page.getByLabel('提取的文案').press('End')
    await page.keyboard.type('！')
    await press(program, '重新选择视频')
    await press(program, '保留')
    await page.keyboard.press('Escape')
    // Leaving the screen must not lose the extracted text: it is adopted only after coming back.
    await goTo(program, '工作台')
    await openRemix(program)
    await press(program, '提取视频文案')
    await press(program, '采用提取文案')
    const script = page.getByRole('textbox', { name: '朗读文案' })
    // The s flag lets the dot cross line breaks, as the script may have several lines.
    expect(await script.inputValue()).toMatch(/禾田烘焙.*！$/s)

    await press(program, 'AI 帮我写')
    await page.getByRole('textbox', { name: '想重点讲什么（选填）' }).fill('第二只半价')
    const lost = [
      cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/remix/script' }),
      cloud.order({ do: 'lose', when: 'before', path: '/v1/text/requests/<key>' }),
    ]
    await press(program, '生成文案')
    // Both are met once the page has sent its order and has also asked in vain what became of it.
    // Only then is the request looked up by hand.
    await Promise.all(lost.map(({ met }) => met))
    await button(program, '查询原文案请求').first().click()
    // The suggestion comes while the user types, and no slip takes it or loses it.
    await page.getByRole('dialog', { name: '文案建议' }).waitFor()
    // These keys and the click beside the dialog could each adopt or close it. It must still be
    // open for the next press.
    for (const key of ['Space', 'Enter', 'Escape']) await page.keyboard.press(key)
    await page.mouse.click(5, 300)
    await press(program, '关闭弹窗')
    await press(program, '保留')
    // Adopting would replace the script taken from the video, so it is asked first: refused once,
    // then confirmed.
    await press(program, '采用文案')
    await press(program, '保留当前文案')
    await press(program, '采用文案')
    await press(program, '确认使用')
    await expect.poll(() => script.inputValue()).toContain('第二只半价')

    await page.getByRole('combobox', { name: '配音声音' }).selectOption('老板的声音')
    const failing = cloud.order({ do: 'fail-job', kind: 'remix_2', code: 'GENERATION_FAILED' })
    await press(program, '开始混剪')
    await failing.met
    await page.getByRole('button', { name: /生成失败/ }).click()
    await said(program, '混剪未完成，请检查素材后重试')
    await press(program, '单独重试此视频')
    await candidates(program).filter({ hasText: '秒' }).nth(1).waitFor()
    // The lost answers led to no second transcript or script, while the retry of a single video is
    // charged as a kind of its own.
    expect(cloud.counts.chargesByKind).toEqual({ remix_transcript: 1, remix_script: 1, remix: 1, remix_retry: 1 })

    // A new project opens in the same editor; the old one keeps its videos.
    await press(program, '新建项目')
    await said(program, '混剪视频会出现在这里')
    await goTo(program, '工作台')
  },
)
