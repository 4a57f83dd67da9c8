/** The program's sign, in the colour of the text around it. The name stands beside it or in `label`. */
export const ProductMark = ({ label }: { label?: string }) => (
  <svg
    width="20"
    height="20"
    viewBox="0 0 20 20"
    fill="none"
    stroke="currentColor"
    strokeWidth="2"
    role={label && "img"}
    aria-label={label}
    aria-hidden={!label}
  >
    <path d="M2 5h16M10 5v13" />
    <path d="M5 9v2M15 9v2" strokeWidth="1.5" />
  </svg>
);
