/**
 * Shows a failure as an alert, which screen readers announce unasked.
 */
export const ArtifactFailure = ({ children }: { children: string }) => (
  <p className="tone-danger" role="alert">
    {children}
  </p>
);
