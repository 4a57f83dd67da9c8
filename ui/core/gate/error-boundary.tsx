import { Component, type ErrorInfo, type ReactNode } from "react";
import { FailedState } from "../look";
import { Skin } from "./skin";

export interface ErrorBoundaryProps {
  fallbackMessage?: string;
  children: ReactNode;
}

interface ErrorBoundaryState {
  hasError: boolean;
  error: unknown;
}

/** Keeps a fault while drawing from leaving an empty window. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false, error: null };

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { hasError: true, error };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error("[ErrorBoundary]", error, componentStack);
  }

  override render(): ReactNode {
    if (!this.state.hasError) return this.props.children;
    return (
      <Skin className="gate">
        <FailedState retryLabel="Try again" onRetry={() => this.setState({ hasError: false, error: null })}>
          {this.props.fallbackMessage ?? "Something went wrong."}
        </FailedState>
      </Skin>
    );
  }
}
