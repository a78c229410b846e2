import { Component, type ErrorInfo, type ReactNode } from "react";
import { log } from "#bridge/page/client.ts";
import { isDiskFull, toAppError } from "#shared/errors.ts";
import { ScreenChunkError } from "#ui/routes/screen-chunk-error.ts";
import { ScreenFailed } from "#ui/routes/ScreenFailed.tsx";

interface Props {
  /** Rendered inside the shell, which keeps working. */
  readonly inline?: boolean;
  readonly children: ReactNode;
}

interface State {
  readonly failure: { readonly error: unknown } | null;
}

/** Shows an error card instead of a blank window. Use the path as its `key`, so that navigating clears the error. */
export class ScreenErrorBoundary extends Component<Props, State> {
  override state: State = { failure: null };

  static getDerivedStateFromError(error: unknown): State {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    const { code, message } = toAppError(error);
    log.error("renderer", "a screen threw and was caught by the error boundary", {
      code,
      message,
      screen: error instanceof ScreenChunkError ? error.screen : null,
      componentStack: componentStack ?? null,
    });
  }

  override render(): ReactNode {
    const { inline = false, children } = this.props;
    const { failure } = this.state;
    if (!failure) return children;
    const error = toAppError(failure.error);
    const kind = isDiskFull(error) ? "full" : "render";
    return (
      <ScreenFailed
        code={error.code}
        kind={failure.error instanceof ScreenChunkError ? "unavailable" : kind}
        inline={inline}
        onRetry={() => this.setState({ failure: null })}
      />
    );
  }
}
