import { Component, type ErrorInfo, type ReactNode } from "react";
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { ScreenChunkError } from "#ui/routes/screen-chunk-error.ts";
import { ScreenFailed } from "#ui/routes/ScreenFailed.tsx";

interface Props {
  /** Inside the shell, which goes on working around the failure. */
  readonly inline?: boolean;
  readonly children: ReactNode;
}

interface State {
  readonly failure: { readonly error: unknown } | null;
}

/** Shows a failed screen as a card instead of an empty window. Give it the path as its key: a failure stays where it was. */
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
    return (
      <ScreenFailed
        code={toAppError(failure.error).code}
        kind={failure.error instanceof ScreenChunkError ? "unavailable" : "render"}
        inline={inline}
        onRetry={() => this.setState({ failure: null })}
      />
    );
  }
}
