import { Component, type ErrorInfo, type ReactNode } from "react";
import { FailedState } from "../look";
import { Skin } from "./skin";

export interface ErrorBoundaryProps {
  fallbackMessage?: string;
  /** What is shown. The fault is over when that is something else. */
  place?: string;
  children: ReactNode;
}

interface ErrorBoundaryState {
  hasError: boolean;
  error: unknown;
}

/** Keeps a fault while drawing from taking more than the screen, tab or dialog that it is in. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false, error: null };

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { hasError: true, error };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error("[ErrorBoundary]", error, componentStack);
  }

  override componentDidUpdate({ place }: ErrorBoundaryProps): void {
    if (this.state.hasError && place !== this.props.place) this.retry();
  }

  private readonly retry = () => this.setState({ hasError: false, error: null });

  override render(): ReactNode {
    if (!this.state.hasError) return this.props.children;
    return (
      <Skin className="gate">
        <FailedState retryLabel="Try again" onRetry={this.retry}>
          {this.props.fallbackMessage ?? "Something went wrong."}
        </FailedState>
      </Skin>
    );
  }
}
