export { LinkUnfurlCard, type LinkUnfurlCardProps } from "./link-unfurl-card";
export { isHumanAuthorType, unfurlUrlsOf } from "./unfurl-urls";
