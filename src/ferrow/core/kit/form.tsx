/*
 * Ties the fields of react-hook-form to accessible markup by two contexts. `FormField` supplies
 * the name under which an error is looked up, and `FormItem` the id from which those of the input,
 * description and message are made. Control, description and message therefore need both around
 * them, and all of it must stand within a `Form`.
 */
import { Slot } from "radix-ui";
import { type ComponentProps, createContext, use, useId } from "react";
import {
  Controller,
  type ControllerProps,
  type FieldPath,
  type FieldValues,
  FormProvider,
  get,
  useFormState,
} from "react-hook-form";
import { classes } from "@/core/ui/classes";
import { Label } from "./controls";

export const Form = FormProvider;

const FieldName = createContext("");
const ItemId = createContext("");

export const FormField = <Values extends FieldValues, Name extends FieldPath<Values>, Output = Values>(
  props: ControllerProps<Values, Name, Output>,
) => (
  <FieldName value={props.name}>
    <Controller {...props} />
  </FieldName>
);

/**
 * `useId` gives each item an id of its own, so the same field name can appear in two forms on a
 * page without a clash.
 */
export const FormItem = ({ className, ...rest }: ComponentProps<"div">) => (
  <ItemId value={useId()}>
    <div {...rest} className={classes("mail-form-item", className)} />
  </ItemId>
);

function useField() {
  const [id, name] = [use(ItemId), use(FieldName)];
  // `get` follows a path into nested errors, such as "people.0.email", where plain indexing would
  // find nothing. Passing the name limits the subscription to this field.
  const error: { message?: string } | undefined = get(useFormState({ name }).errors, name);
  return { id, error, descriptionId: `${id}-description`, messageId: `${id}-message` };
}

/**
 * Needs only the item's id, which `FormControl` puts on the input; a click on the label then
 * focuses it.
 */
export const FormLabel = (props: ComponentProps<"label">) => <Label htmlFor={use(ItemId)} {...props} />;

/** Ties its one child, the input, to the item's label, description and message. */
export function FormControl(props: ComponentProps<typeof Slot.Root>) {
  const { id, error, descriptionId, messageId } = useField();
  // With the id "a" this gives "a-description", and "a-description a-message" once there is an
  // error.
  const describedBy = error ? `${descriptionId} ${messageId}` : descriptionId;
  return <Slot.Root id={id} aria-describedby={describedBy} aria-invalid={Boolean(error)} {...props} />;
}

export const FormDescription = ({ className, ...rest }: ComponentProps<"p">) => (
  <p id={useField().descriptionId} {...rest} className={classes("text-muted text-sm", className)} />
);

export function FormMessage({ className, children, ...rest }: ComponentProps<"p">) {
  const { error, messageId } = useField();
  // The error's text takes the place of the children, which serve as a standing hint. With
  // neither, no empty paragraph is left.
  const text = error?.message || children;
  if (!text) return null;
  return (
    <p id={messageId} {...rest} className={classes("font-medium text-danger text-sm", className)}>
      {text}
    </p>
  );
}
