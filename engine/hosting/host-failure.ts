/** Why an agent that lives on somebody's machine did not answer. The pages know each of these by its code and reason. */
const SENTENCES = {
  dedicated_owner_only: "This teammate runs on its owner's machine; only the owner can chat with it directly.",
  dedicated_host_offline: "This teammate's host is offline. Start the host and send the message again.",
  dedicated_host_no_reply: "The host has not replied yet.",
  dedicated_host_message_too_long:
    "This message is too long for this teammate's host. Shorten it or split it into parts.",
  dedicated_host_failed: "The host could not complete this message.",
};

export class HostFailure extends Error {
  constructor(
    readonly code: keyof typeof SENTENCES,
    readonly reason: string,
    message: string = SENTENCES[code],
  ) {
    super(message);
  }

  /** Nothing has been done yet, so the same message may be sent again. */
  get neverBegan(): boolean {
    return this.code === "dedicated_host_offline" || this.reason === "not_picked_up";
  }

  /** As the pages read it, in place of a sentence. */
  get text(): string {
    const { code, reason, message } = this;
    return JSON.stringify({ code, reason, message });
  }
}
