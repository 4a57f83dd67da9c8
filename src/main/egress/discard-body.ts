/** For an answer whose status says it all: an unread body would keep its connection from the next request. */
export function discardBody(response: Response): void {
  response.body?.cancel().catch(() => {
    // The connection is gone already.
  });
}
