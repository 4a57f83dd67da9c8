/** With which the engine closes a channel's socket for somebody who was taken out of the channel. */
export const NO_LONGER_MEMBER = "no longer a member";
