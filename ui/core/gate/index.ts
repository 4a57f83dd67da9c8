export { AdminGate, adminRefusalText } from "./admin-gate";
export { ErrorBoundary, type ErrorBoundaryProps } from "./error-boundary";
export { getGateUser, useGateUser } from "./gate-user";
export { LoginGate } from "./login-gate";
export { endStart, isMainScreenComing, PageSpinner } from "./page-spinner";
export { ProductMark } from "./product-mark";
export { Skin, type SkinProps } from "./skin";
export { SkinnedHost } from "./skinned-host";
export { useFocusBack } from "./use-focus-back";
