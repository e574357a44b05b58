// Answers of the server take their time, and an author does not wait for them.

type Job<T> = () => Promise<T>

// Runs jobs one after the other, so that the last change is also the last to arrive.
export function inTurn(): <T>(job: Job<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve()
  return job => {
    const turn = last.then(job)
    last = turn.catch(() => {})
    return turn
  }
}

// While one job is under way, further ones are not begun: a second press means the first one.
export function oneAtATime(): (job: Job<unknown>) => Promise<void> {
  let isBusy = false
  return async job => {
    if (isBusy) return
    isBusy = true
    try {
      await job()
    } finally {
      isBusy = false
    }
  }
}
