/** Whether this tab may work with the data: of two, each would overwrite what the other saved. */
export const claimData = () =>
  new Promise<boolean>(answer => {
    if (!navigator.locks) return answer(true)
    const held = () => {
      answer(true)
      return new Promise(() => {})
    }
    // A page that is loaded again may find itself still there for a moment.
    navigator.locks.request('quarlo-erp', { signal: AbortSignal.timeout(1000) }, held).catch(() => answer(false))
  })
