# "Garmin 60cx/USB" i kartans GPS-import: hämtar punkter och spår ur mottagaren. Ändra raden för en annan mottagare.
exec gpsbabel -w -t -i garmin -f usb: -o gpx -F gpsbabel.gpx
