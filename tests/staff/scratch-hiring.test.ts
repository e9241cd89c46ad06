/*
 * Takes pictures of the staff page when its list fails to load, when a company has no staff yet,
 * and when the answer to a creation is lost. Each order is placed before the press that sets off
 * its request.
 */
import { journey, patient } from '../support/journey.ts'
import { press } from '../support/moves.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

journey('pictures', patient, async ({ program }) => {
  const { page, cloud } = program
  // The callback runs for each picture with its width, so every size gets its own file and its own
  // list of faults in the log.
  const shot = (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/hiring-${name}-${width}.png`, picture)
      console.log([`${name} ${width}`, ...faults.map(fault => `  ${fault}`)].join('\n'))
    })
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  cloud.order({ do: 'answer', when: 'before', method: 'GET', path: '/v1/private-customer/records/staff', status: 503 })
  await press(program, 'AI员工')
  await shot('failed')
  await press(program, '切换企业')
  await press(program, '小满咖啡（筹备中）')
  await press(program, 'AI员工')
  await shot('empty')
  await press(program, '从行业模板挑选')
  await press(program, '母婴家政养老')
  await shot('0b')
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/private-customer/records/staff' })
  await press(program, /没找到合适的/)
  await page.getByText('提交结果待确认').waitFor()
  await shot('generic')
  await press(program, /查询原创建请求/)
  await page.getByText('Vensu - 精准获客').first().waitFor()
})
