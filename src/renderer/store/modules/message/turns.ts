/**
 * Runs changes of the open conversation one after the other. A push that comes while a page is loaded is newer than the
 * page, so it is applied afterwards. When the conversation is left, waiting changes are dropped.
 */
export function createTurns() {
  let current: { last: Promise<unknown> } | undefined;

  return {
    begin(): void {
      current ??= { last: Promise.resolve() };
    },

    end(): void {
      current = undefined;
    },

    /**
     * Runs `find`, then `act` with its result. Answers nothing when the conversation is left before `act` is called.
     */
    async take<Found, Result>(find: () => Promise<Found>, act: (found: Found) => Result): Promise<Result | undefined> {
      const mine = current;
      if (!mine) return undefined;
      const done = mine.last.then(async () => {
        if (mine !== current) return undefined;
        const found = await find();
        return mine === current ? act(found) : undefined;
      });
      mine.last = done.catch(() => {});
      return done;
    },
  };
}
