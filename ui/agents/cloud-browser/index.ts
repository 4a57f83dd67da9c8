export { CloudBrowserLiveView, type CloudBrowserLiveViewProps } from "./cloud-browser-live-view";
