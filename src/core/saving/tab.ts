/** Whether this tab may work with the data: of two, each would overwrite what the other saved. */
export const claimData = () =>
  new Promise<boolean>(answer => {
    if (!navigator.locks) return answer(true)
    const held = () => {
      answer(true)
      return new Promise(() => {})
    }
    // A page that is loaded again may find itself still there for a moment.
    const signal = AbortSignal.timeout(1000)
    // Where the browser keeps nothing for this page, it refuses a lock, too.
    navigator.locks.request('quarlo-erp', { signal }, held).catch(() => answer(!signal.aborted))
  })
