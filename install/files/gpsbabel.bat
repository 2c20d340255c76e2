#!/bin/sh
# Hämtar waypoints, tracks och rutter ur en Garmin 60 på USB till gpsbabel.gpx. Annan mottagare: ändra -i och -f.
exec gpsbabel -w -t -r -i garmin -f usb: -o gpx -F gpsbabel.gpx
