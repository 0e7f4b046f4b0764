export { Button, type ButtonProps, IconButton, type IconButtonProps } from "./Button";
export { Chip } from "./Chip";
export { classes } from "./classes";
export { useBackDismiss } from "./dismissal";
export { Field, SearchInput, Select, Switch, TextArea, TextInput } from "./Field";
export { Menu, MenuItem, MenuSeparator } from "./Menu";
export { type Anchor, Popover } from "./Popover";
export { Spinner } from "./Spinner";
export { EmptyState, FailedState, LoadingState } from "./states";
