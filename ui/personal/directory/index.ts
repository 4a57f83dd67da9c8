export { ChannelDirectoryHost } from "./channel-directory";
export { PeopleDirectoryHost } from "./people-directory";
