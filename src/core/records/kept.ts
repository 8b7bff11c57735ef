/** Keeps an answer until something that it follows from is another. */
export function kept<Answer>() {
  let last: { from: readonly unknown[]; answer: Answer } | undefined
  return (from: readonly unknown[], compute: () => Answer): Answer => {
    if (!last?.from.every((part, i) => part === from[i])) last = { from, answer: compute() }
    return last.answer
  }
}
