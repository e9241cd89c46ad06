import type { CopyStructure } from '#common/cloud/answers/texts.ts'

/** For when the cloud names none. */
export const FALLBACK_COPY_STRUCTURES: readonly CopyStructure[] = (
  [
    ['problem_solving', '解题型', '先摆问题，再一步步给解法', '「娃夜醒 5 次？三步就能改」'],
    ['recommendation', '推荐型', '清单式安利，看完就想囤', '「宝妈必囤的 6 样，最后一样最香」'],
    ['reveal', '揭秘型', '讲内幕、造反差，勾好奇', '「月嫂不肯说的哄睡真相」'],
    ['case', '案例型', '真人真事，加上完整过程', '「跟着做 21 天，我家娃变了」'],
    ['questioning', '疑问型', '连环设问，逼出共鸣', '「为什么你越用力，娃越不睡？」'],
  ] as const
).map(([key, name, description, example], at) => ({ value: at + 1, key, name, description, example }))
